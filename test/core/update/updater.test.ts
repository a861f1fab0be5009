import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  CHECK_INTERVAL_MS,
  FIRST_CHECK_DELAY_MS,
  type UpdateEngine,
  Updater,
} from '../../../src/core/update/updater.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import { fakeSchedule } from '../../support/fakeSchedule.js';

const NEW = { version: '1.1.0', handle: null };
const offline = () => assert.fail('offline');

function setUp(different: Partial<UpdateEngine> = {}) {
  const { clock, schedule, pass } = fakeSchedule();
  const engine: UpdateEngine = {
    currentVersion: () => '1.0.0',
    pending: () => null,
    check: async () => null,
    download: async () => {},
    applyOnExit: () => {},
    ...different,
  };
  const changes: string[] = [];
  const updater = new Updater({
    engine,
    unavailableReason: '',
    appVersion: '0.0.0',
    clock,
    schedule,
    onChange: ({ phase, progress }) => changes.push(progress === null ? phase : `${progress}%`),
  });
  const changesIn = async (ms: number) => {
    await pass(ms);
    return changes.splice(0).join(' ');
  };
  return { engine, updater, changesIn };
}

test('it looks after a minute and then every four hours, through failures, until a version is loaded', async () => {
  const { engine, updater, changesIn } = setUp();
  updater.start();
  assert.deepEqual([await changesIn(FIRST_CHECK_DELAY_MS - 1), await changesIn(1)], ['', 'checking up-to-date']);
  const steps: readonly [Partial<UpdateEngine>, string][] = [
    [{ check: offline }, 'checking error'],
    [{ check: async () => NEW, download: offline }, 'checking 0% error'],
    [{ download: async () => {} }, 'checking 0% ready'],
    [{}, ''],
  ];
  for (const [behaviour, changes] of steps) {
    Object.assign(engine, behaviour);
    assert.equal(await changesIn(CHECK_INTERVAL_MS), changes);
  }
});

test('a second look joins the download, whose progress counts in whole percents and only while it runs', async () => {
  const done = Promise.withResolvers<void>();
  let report = (_: number) => {};
  const download: UpdateEngine['download'] = (_, onProgress) => {
    report = onProgress;
    return done.promise;
  };
  const { updater, changesIn } = setUp({ check: async () => NEW, download });
  const look = updater.check();
  await changesIn(0);
  for (const percent of [-3, 41.6, 41.9, 42.2, Number.NaN, 140]) report(percent);
  assert.equal(updater.check(), look);
  assert.equal(updater.applyAndRestart(offline), false);
  done.resolve();
  assert.equal((await look).phase, 'ready');
  report(50);
  assert.equal(await changesIn(0), '42% 100% ready');
});

test('a version that waits is offered at once; after a failed hand-over only a new look offers it again', async (t) => {
  t.after(() => setLanguage('de'));
  const { engine, updater, changesIn } = setUp({ pending: () => NEW, check: async () => NEW, applyOnExit: offline });
  updater.start();
  assert.equal(await changesIn(2 * CHECK_INTERVAL_MS), '');
  const quit = t.mock.fn();
  assert.equal(updater.applyAndRestart(quit), false);
  setLanguage('en');
  assert.equal(updater.status().message, 'The update could not be started: offline');
  engine.applyOnExit = () => {};
  assert.equal(updater.applyAndRestart(quit), false);
  await updater.check();
  assert.deepEqual([updater.applyAndRestart(quit), quit.mock.callCount()], [true, 1]);
});

test('nothing is scheduled after a stop, even by a look that was under way', async () => {
  const answer = Promise.withResolvers<null>();
  const { updater, changesIn } = setUp({ currentVersion: offline, check: () => answer.promise });
  assert.equal(updater.status().currentVersion, '0.0.0');
  updater.start();
  await changesIn(FIRST_CHECK_DELAY_MS);
  updater.stop();
  answer.resolve(null);
  assert.equal(await changesIn(2 * CHECK_INTERVAL_MS), 'up-to-date');
});
