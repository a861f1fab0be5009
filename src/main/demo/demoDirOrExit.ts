import { existsSync } from 'node:fs';
import path from 'node:path';
import { resolveDemoDir } from '../../core/demo/launch.js';
import { say } from '../../core/log/say.js';
import type { ShellApp } from '../../shell/contract.js';

/** The folder of the demo's data. Without one the process ends as it does for a wrong flag. */
export function demoDirOrExit(app: ShellApp, named: string | null): string {
  const where = { isPackaged: app.packaged, appPath: app.path('app'), cwd: process.cwd(), exists: existsSync };
  const found = resolveDemoDir(named, where, path.resolve);
  if ('demoDir' in found) return found.demoDir;
  say(found.message);
  return app.exit(2);
}
