import type { Machine } from '../platform/machinePlatform.js';
import type { DesktopShell } from '../shell/contract.js';

/** What the providers need to know of the machine, as the shell tells it. */
export function machineOf({ app, power, screen }: DesktopShell): Machine {
  return {
    platform: app.platform,
    power,
    display: screen,
    helpers: app.packaged ? { resourcesPath: app.path('resources') } : { sourcesPath: app.path('app') },
  };
}
