import { mkdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import type { TestContext } from 'node:test';
import { TrackerLog } from '../../src/core/log/processLog.js';
import { NO_DEV_PROFILE } from '../../src/main/commandLine.js';
import { Installation, type InstallationOptions } from '../../src/main/install/installation.js';
import type { Framework } from '../../src/main/install/velopack.js';
import { FakeClock } from '../../src/shared/model/clock.js';
import { FakeShell } from '../../src/shell/fake/fakeShell.js';
import { tempFolder } from '../support/tempFolder.js';

/** The installer framework, with the shapes that the real one answers in. */
export class FakeFramework {
  startedFor: 'use' | 'first run' | 'uninstall' = 'use';
  portable = false;
  /** The version on every feed that is newer than the installed one. */
  offered: string | null = null;
  waiting: string | null = null;
  /** The feed of every manager that was made. */
  readonly feeds: string[] = [];
  readonly applied: unknown[][] = [];

  readonly load = (): Framework => {
    const framework = this;
    const hooks = new Map<string, () => void>();
    const hook = (name: string) => (run: () => void) => hooks.set(name, run) && app;
    const app: object = {
      setArgs: () => app,
      setLogger: () => app,
      onFirstRun: hook('first run'),
      onBeforeUninstallFastCallback: hook('uninstall'),
      onBeforeUpdateFastCallback: hook('update'),
      run: () => hooks.get(this.startedFor)?.(),
    };
    class UpdateManager {
      constructor(feed: string) {
        framework.feeds.push(feed);
      }
      isPortable = () => framework.portable;
      getCurrentVersion = () => '1.0.0';
      getUpdatePendingRestart = () => framework.waiting && JSON.stringify({ Version: framework.waiting });
      checkForUpdatesAsync = async () => framework.offered && { TargetFullRelease: { Version: framework.offered } };
      downloadUpdateAsync = async () => {};
      waitExitThenApplyUpdate = (update: { TargetFullRelease: { Version: string } }, ...rest: unknown[]) =>
        framework.applied.push([update.TargetFullRelease.Version, ...rest]);
    }
    return { VelopackApp: { build: () => app }, UpdateManager } as unknown as Framework;
  };
}

/** An installed build, by default on Windows, whose waits take no time. */
export function installedCopy(
  t: TestContext,
  { platform = 'win32', ...different }: Partial<InstallationOptions> & { platform?: NodeJS.Platform } = {},
  packaged = true,
) {
  const appData = tempFolder(t);
  const userData = path.join(appData, 'orvane-novlet');
  mkdirSync(userData);
  const shell = new FakeShell();
  Object.assign(shell.app, { packaged, platform });
  Object.assign(shell.app.paths, { appData, userData });
  const framework = new FakeFramework();
  const clock = new FakeClock();
  const installation = new Installation({
    shell,
    profile: NO_DEV_PROFILE,
    isDemo: false,
    loadFramework: framework.load,
    time: { now: () => clock.now(), sleep: (ms) => clock.advance(ms) },
    ...different,
  });
  const log = new TrackerLog({ path: path.join(userData, 'tracker.log') });
  const logged = () => readFileSync(log.path, { encoding: 'utf8', flag: 'a+' });
  return { appData, userData, shell, framework, clock, installation, log, logged };
}
