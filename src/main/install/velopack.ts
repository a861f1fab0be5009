// The only place that touches the installer framework. It is a native module, loaded when needed and always under a
// guard: a framework that cannot be loaded costs the updates, never the start.
import { createRequire } from 'node:module';
import type { UpdateInfo, UpdateManager, VelopackApp } from 'velopack';
import { say } from '../../core/log/say.js';
import type { UpdateCandidate, UpdateEngine } from '../../core/update/updater.js';
import { withDeadline } from '../../shared/base/deadline.js';
import { errorText } from '../../shared/base/text.js';
import { MINUTE_MS } from '../../shared/base/time.js';
import { t } from '../../shared/i18n/texts.js';

/** A feed that accepts the request and never answers would end all looks until the next start. */
const CHECK_TIMEOUT_MS = 2 * MINUTE_MS;

/** What the tracker needs of the framework. */
export interface Framework {
  readonly VelopackApp: { build(): VelopackApp };
  readonly UpdateManager: new (source: string) => UpdateManager;
}

const loadFramework = (): Framework => createRequire(import.meta.url)('velopack');

export function usesVelopack(packaged: boolean, platform: NodeJS.Platform): boolean {
  return packaged && (platform === 'win32' || platform === 'darwin');
}

/** Why a copy that does not use the framework has no updates. */
export function noUpdatesReason(packaged: boolean): string {
  return t(packaged ? NOT_ON_THIS_SYSTEM : ONLY_INSTALLED);
}

export interface InstallerStartup {
  /** The first start after an installation; never after an update. */
  readonly firstRun: boolean;
  readonly error: string | null;
}

/**
 * To be run first of all. Started by an installer, the process runs its hook and ends here; with an update that waits,
 * it restarts into that. Never throws.
 */
export function runVelopackStartup(
  hooks: { readonly beforeUninstall: () => void; readonly beforeUpdate: () => void },
  load = loadFramework,
): InstallerStartup {
  let firstRun = false;
  try {
    load()
      .VelopackApp.build()
      // The framework knows a hook only as the first argument, and that would be the entry script.
      .setArgs(process.argv.slice(2))
      .onBeforeUninstallFastCallback(() => runHook('uninstall', hooks.beforeUninstall))
      .onBeforeUpdateFastCallback(() => runHook('update', hooks.beforeUpdate))
      .onFirstRun(() => {
        firstRun = true;
      })
      .setLogger((level, message) => {
        if (level === 'warn' || level === 'error') say(`velopack ${level}: ${message}`);
      })
      .run();
    return { firstRun, error: null };
  } catch (error) {
    return { firstRun, error: errorText(error) };
  }
}

function runHook(name: string, hook: () => void): void {
  try {
    hook();
  } catch (error) {
    say(`velopack: the ${name} hook failed: ${errorText(error)}`);
  }
}

export interface EngineOptions {
  /** The feed to read. Asked at every operation, so that another channel needs no restart. */
  readonly source: () => string;
  readonly platform: NodeJS.Platform;
  /** What the executable needs to become this program again. */
  readonly restartArgs: readonly string[];
}

export interface EngineResult {
  readonly engine: UpdateEngine | null;
  /** Why there is no engine, in the language of the moment. */
  readonly reason: () => string;
}

export function createVelopackEngine(
  { source, platform, restartArgs }: EngineOptions,
  load = loadFramework,
): EngineResult {
  try {
    const manager = managerOfFeed(load(), source);
    const first = manager();
    // Elsewhere the framework calls every copy portable, also one that it installed itself.
    if (platform === 'win32' && first.isPortable()) return { engine: null, reason: () => t(PORTABLE) };
    return { engine: engineOver(manager, restartArgs), reason: () => '' };
  } catch {
    // No manager can be made for a copy that the framework did not install.
    return { engine: null, reason: () => t(ONLY_INSTALLED) };
  }
}

function managerOfFeed(framework: Framework, source: () => string): () => UpdateManager {
  let current: { readonly feed: string; readonly manager: UpdateManager } | null = null;
  return () => {
    const feed = source();
    if (current?.feed !== feed) current = { feed, manager: new framework.UpdateManager(feed) };
    return current.manager;
  };
}

function engineOver(manager: () => UpdateManager, restartArgs: readonly string[]): UpdateEngine<UpdateInfo> {
  return {
    currentVersion: () => manager().getCurrentVersion(),
    pending: () => candidateOf(asUpdate(manager().getUpdatePendingRestart())),
    check: async () => candidateOf(await withDeadline(manager().checkForUpdatesAsync(), CHECK_TIMEOUT_MS)),
    download: async ({ handle }, onProgress) => manager().downloadUpdateAsync(handle, onProgress),
    applyOnExit: ({ handle }) => {
      const [silent, restart] = [true, true];
      manager().waitExitThenApplyUpdate(handle, silent, restart, [...restartArgs]);
    },
  };
}

/** Whatever its types say, the framework tells of a waiting update as the JSON text of its package, which it then refuses to apply. */
function asUpdate(pending: UpdateInfo | string | null): UpdateInfo | null {
  if (typeof pending !== 'string') return pending;
  return { TargetFullRelease: JSON.parse(pending), BaseRelease: null, DeltasToTarget: [], IsDowngrade: false };
}

function candidateOf(update: UpdateInfo | null): UpdateCandidate<UpdateInfo> | null {
  return update ? { version: update.TargetFullRelease.Version, handle: update } : null;
}

const ONLY_INSTALLED = {
  de: 'Updates gibt es nur in der installierten Version.',
  en: 'Updates are only available in the installed version.',
};
const NOT_ON_THIS_SYSTEM = {
  de: 'Auf diesem Betriebssystem gibt es keine automatischen Updates – neue Versionen bitte manuell installieren.',
  en: 'There are no automatic updates on this operating system – please install new versions by hand.',
};
const PORTABLE = {
  de: 'Diese Kopie ist nicht installiert (portabel) und aktualisiert sich nicht selbst.',
  en: 'This copy is not installed (portable) and does not update itself.',
};
