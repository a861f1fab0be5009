import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Readable, Writable } from 'node:stream';
import type { Gone, GoneReason } from '../contract.js';
import { DevTools } from './devtools.js';

export interface BrowserSetup {
  readonly program: string;
  /** Folder in which the browser keeps its profile. */
  readonly profile: string;
  readonly headless: boolean;
  /** Language tag for the browser's own parts of a page, such as its calendar; it needs the language pack for it. */
  readonly language: string;
  readonly scaleFactor: number | null;
  readonly crashDumps: string | null;
}

/** Services of a browser that a program's windows do without: they offer to translate, to fill in and to remember. */
const PREFERENCES = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
};

const HANDOVER_TIMEOUT_MS = 5_000;

/** All that a browser says when a policy forbids the pipe; it then runs on without ever reading from it. */
const PIPE_FORBIDDEN = 'remote debugging is disallowed';

/** Nobody listens there. The pages need no network, and what the browser itself would like to send stays here. */
const NO_NETWORK = '--proxy-server=127.0.0.1:9';

/** The running browser. It lives as long as its pipe: however this process ends, the browser ends with it. */
export class BrowserProcess {
  readonly devtools: DevTools;
  /** Null when it could not be started. */
  readonly id: number | null;
  /** Settles when the process has ended. */
  readonly gone: Promise<Gone>;
  /** Settles if the browser says that a policy forbids it to listen. */
  readonly forbidden: Promise<void>;
  readonly #child: ChildProcess;

  /** Starts the browser with one app window on this address, or headless with none. */
  constructor(setup: BrowserSetup, firstPage: string | null, onClose: () => void) {
    writePreferences(setup.profile);
    const child = launch(setup, firstPage, 'pipe');
    this.devtools = new DevTools(child.stdio[3] as Writable, child.stdio[4] as Readable, onClose);
    this.id = child.pid ?? null;
    this.gone = endOf(child);
    this.forbidden = new Promise((resolve) => {
      child.stderr?.on('data', (said: Buffer) => said.includes(PIPE_FORBIDDEN) && resolve());
    });
    this.#child = child;
    // Its helpers hold the other end, and some outlive it.
    child.once('exit', () => child.stderr?.destroy());
  }

  /** For a browser that may not be listening, and would not notice the end of its pipe. */
  kill(): void {
    this.#child.kill('SIGKILL');
  }
}

/**
 * Has the running browser open another app window. The short process that hands the wish over has a pipe of its own:
 * should the running browser have ended just now, it would become one itself, and ends when the pipe closes.
 */
export async function openAppWindow(setup: BrowserSetup, page: string): Promise<void> {
  const messenger = launch(setup, page, 'ignore');
  const giveUp = setTimeout(() => (messenger.stdio[3] as Writable).end(), HANDOVER_TIMEOUT_MS);
  await endOf(messenger);
  clearTimeout(giveUp);
}

function launch(setup: BrowserSetup, page: string | null, stderr: 'pipe' | 'ignore'): ChildProcess {
  const env = { ...process.env };
  // On Linux the browser takes its language from here, elsewhere from its flag.
  env['LANGUAGE'] = setup.language.replaceAll('-', '_');
  if (setup.crashDumps) env['BREAKPAD_DUMP_LOCATION'] = setup.crashDumps;
  const child = spawn(setup.program, flagsOf(setup, page), {
    env,
    stdio: ['ignore', 'ignore', stderr, 'pipe', 'pipe'],
  });
  for (const pipe of child.stdio) pipe?.on('error', () => {});
  return child;
}

/** The browser keeps the file from here on. */
function writePreferences(profile: string): void {
  const file = path.join(profile, 'Default', 'Preferences');
  if (existsSync(file)) return;
  mkdirSync(path.dirname(file), { recursive: true, mode: 0o700 });
  writeFileSync(file, JSON.stringify(PREFERENCES));
}

function flagsOf(setup: BrowserSetup, page: string | null): string[] {
  const flags = [
    '--remote-debugging-pipe',
    `--user-data-dir=${setup.profile}`,
    `--lang=${setup.language}`,
    // Or it would lie outside the data folder, below `~/.cache`.
    `--disk-cache-dir=${setup.profile}`,
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    NO_NETWORK,
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--disable-extensions',
    // The vault of the desktop would ask for its password, for passwords that nobody ever stores here.
    '--password-store=basic',
    '--use-mock-keychain',
  ];
  if (process.platform === 'linux') {
    flags.push('--class=orvane-novlet');
    // Only X11 lets a program hide its windows and keep them on top; most Wayland sessions offer it too.
    if (process.env['DISPLAY'] && !setup.headless) flags.push('--ozone-platform=x11');
    // The browser refuses root its sandbox. The second flag only spares the window a warning about the first.
    if (process.getuid?.() === 0) flags.push('--no-sandbox', '--test-type');
  }
  if (process.platform === 'win32') {
    // Edge and Chrome may start anew in another process, which would have no pipe. And a window that opens behind the
    // one that the user works in would never be drawn.
    flags.push('--edge-skip-compat-layer-relaunch', '--do-not-de-elevate', '--disable-backgrounding-occluded-windows');
  }
  if (setup.headless) flags.push('--headless');
  if (setup.scaleFactor) flags.push(`--force-device-scale-factor=${setup.scaleFactor}`);
  flags.push(page === null ? '--no-startup-window' : `--app=${page}`);
  return flags;
}

function endOf(child: ChildProcess): Promise<Gone> {
  return new Promise((resolve) => {
    child.once('error', () => resolve({ reason: 'launch-failed', exitCode: -1 }));
    child.once('exit', (code, signal) => resolve({ reason: reasonOf(code, signal), exitCode: code ?? -1 }));
  });
}

function reasonOf(code: number | null, signal: NodeJS.Signals | null): GoneReason {
  if (signal === 'SIGKILL' || signal === 'SIGTERM') return 'killed';
  if (signal) return 'crashed';
  return code === 0 ? 'clean-exit' : 'abnormal-exit';
}
