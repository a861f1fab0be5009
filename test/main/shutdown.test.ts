import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { mock, type TestContext, test } from 'node:test';
import { TrackerLog } from '../../src/core/log/processLog.js';
import { QuitState } from '../../src/core/runtime/quitState.js';
import { Shutdown } from '../../src/main/shutdown.js';
import { tempFolder } from '../support/tempFolder.js';

function create(t: TestContext) {
  const log = new TrackerLog({ path: path.join(tempFolder(t), 'tracker.log') });
  const exits: number[] = [];
  const quitState = new QuitState();
  const shutdown = new Shutdown({ log, quitState, exit: (code) => exits.push(code) });
  const events = () =>
    readFileSync(log.path, 'utf8')
      .trim()
      .split('\n')
      .filter((line) => !line.startsWith('    '))
      .map((line) => line.split(/ +/).slice(1).join(' '));
  return { shutdown, exits, quitState, events };
}

const settled = () => new Promise((resolve) => setImmediate(resolve));

test('a step that throws still lets the database close, and a second quit changes nothing', async (t) => {
  const { shutdown, exits, quitState, events } = create(t);
  const done: string[] = [];
  shutdown.setSteps(() => [
    () => {
      throw new Error('tray is gone');
    },
    () => done.push('window'),
  ]);
  shutdown.setStopRecording(async (reason) => {
    done.push(`closed ${reason}`);
  });
  shutdown.run('quit');
  shutdown.run('shutdown');
  await settled();
  assert.deepEqual(done, ['window', 'closed quit']);
  assert.deepEqual(exits, [0]);
  assert.equal(quitState.reason, 'quit');
  assert.equal(events().at(0), 'INFO stop reason=quit exitCode=0');
  assert.equal(events().at(-1), 'INFO stopped exitCode=0');
});

test('a fatal error ends the program in order with exit code 1, once', async (t) => {
  const { shutdown, exits, events } = create(t);
  shutdown.fatal('uncaughtException', new Error('first'));
  shutdown.fatal('unhandledRejection', 'second');
  await settled();
  assert.deepEqual(exits, [1]);
  assert.equal(events().filter((line) => line.startsWith('INFO stop ')).length, 1);
  assert.equal(events().filter((line) => line.startsWith('ERROR')).length, 2);
});

test('a recording that never stops is ended by the hard exit', async (t) => {
  mock.timers.enable({ apis: ['setTimeout'] });
  const { shutdown, exits } = create(t);
  shutdown.setStopRecording(() => new Promise(() => {}));
  shutdown.run('quit');
  mock.timers.tick(4_999);
  assert.deepEqual(exits, []);
  mock.timers.tick(1);
  assert.deepEqual(exits, [0]);
  mock.timers.reset();
});
