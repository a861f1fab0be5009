import { execFile, spawnSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { t } from '../../shared/i18n/texts.js';
import type { ShellDialogs, ShellWindow } from '../contract.js';
import type { Bus } from './bus.js';
import { askPortal, portalObject } from './portal.js';

/** Dialogs of the desktop's portal, or of the small programs that desktops bring for scripts. */
export class LinuxDialogs implements ShellDialogs {
  #bus: Bus | null = null;

  follow(sessionBus: Bus): void {
    this.#bus = sessionBus;
  }

  errorBox(title: string, text: string): void {
    if (process.env['DISPLAY'] || process.env['WAYLAND_DISPLAY']) {
      const shown =
        runs('zenity', ['--error', '--no-markup', `--title=${title}`, `--text=${text}`]) ||
        runs('kdialog', ['--title', title, '--error', text]) ||
        runs('xmessage', ['-center', '-title', title, '-buttons', 'OK', '-file', '-'], text);
      if (shown) return;
    }
    process.stderr.write(`${title}: ${text}\n`);
  }

  async pickFolders(title: string, _parent: ShellWindow | null): Promise<string[]> {
    if (this.#bus) {
      try {
        const options = { directory: true, multiple: true };
        const chosen = await askPortal(this.#bus, portalObject('FileChooser'), 'OpenFile', 'ss', ['', title], options);
        return ((chosen['uris'] ?? []) as string[]).map((uri) => fileURLToPath(uri));
      } catch {
        // No portal, or one without a file dialog.
      }
    }
    return pickWithTool(title);
  }
}

/** False when the program is missing; whichever way its window was closed, it has been seen. */
function runs(program: string, args: readonly string[], input = ''): boolean {
  return spawnSync(program, args, { input, stdio: ['pipe', 'ignore', 'ignore'] }).error === undefined;
}

async function pickWithTool(title: string): Promise<string[]> {
  const tools: [string, string[]][] = [
    ['zenity', ['--file-selection', '--directory', '--multiple', '--separator=\n', `--title=${title}`]],
    ['kdialog', ['--title', title, '--getexistingdirectory']],
  ];
  for (const [program, args] of tools) {
    try {
      const { stdout } = await promisify(execFile)(program, args);
      return stdout.split('\n').filter((line) => line !== '');
    } catch (error) {
      // A number is an exit code: the user cancelled.
      if (typeof (error as { code?: unknown }).code === 'number') return [];
    }
  }
  throw new Error(
    t({
      de: 'Dieser Desktop hat keinen Dialog für Ordner. Trag den Pfad von Hand ein.',
      en: 'This desktop has no dialog for folders. Type the path instead.',
    }),
  );
}
