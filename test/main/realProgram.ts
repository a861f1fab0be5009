import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { TestContext } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { SqliteStore } from '../../src/core/store/sqliteStore.js';
import { AUTOSTART_FLAG } from '../../src/main/commandLine.js';
import { tempFolder } from '../support/tempFolder.js';

export const MAIN = fileURLToPath(new URL('../../src/main/main.js', import.meta.url));

/** The real program in a home of its own, without buses, a port or a window. */
export function install(t: TestContext, home = tempFolder(t), dataFolder = 'orvane-novlet-dev') {
  const file = (name: string) => path.join(home, '.config', dataFolder, name);
  mkdirSync(file(''), { recursive: true, mode: 0o700 });
  writeFileSync(file('config.json'), JSON.stringify({ api: { enabled: false } }));
  const log = () => (existsSync(file('tracker.log')) ? readFileSync(file('tracker.log'), 'utf8') : '');
  const starts = () => log().split(' INFO  start ').length;
  const launch = (flags: readonly string[], environment = {}, script = MAIN) => {
    const noBus = `unix:path=${home}/nobody`;
    const env = { HOME: home, DBUS_SESSION_BUS_ADDRESS: noBus, DBUS_SYSTEM_BUS_ADDRESS: noBus, ...environment };
    const program = spawn(process.execPath, [script, ...flags], { env, stdio: 'ignore' });
    t.after(() => program.kill('SIGKILL'));
    return { program, ended: once(program, 'exit') };
  };
  const start = async (environment = {}, flags = [AUTOSTART_FLAG]) => {
    const before = starts();
    const run = launch(flags, environment);
    for (; starts() === before; await wait(20)) assert.equal(run.program.exitCode, null, log());
    return run;
  };
  const endReason = () => {
    const store = SqliteStore.open(file('signals.sqlite'));
    t.after(() => store.close());
    return store.latestOfType('computer.active')?.data['endReason'];
  };
  return { home, file, log, launch, start, endReason };
}
