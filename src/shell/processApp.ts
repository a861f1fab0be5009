import { EventEmitter } from 'node:events';
import { mkdirSync } from 'node:fs';
import type { Gone, HelperGone, Off, PathKind, ShellApp, StartCommand, SystemDesktop } from './contract.js';

interface AppEvents {
  beforeQuit: [];
  pageGone: [Gone];
  helperGone: [HelperGone];
  missing: [string];
}

/** The life of the process, from its identity to its end. */
export class ProcessApp implements ShellApp {
  readonly platform = process.platform;
  readonly shellVersion = process.versions.node;
  readonly #events = new EventEmitter<AppEvents>();
  readonly #missing: string[] = [];
  #crashDumps: string | null = null;
  #scaleFactor: number | null = null;

  constructor(private readonly system: SystemDesktop) {
    for (const signal of ['SIGTERM', 'SIGINT', 'SIGBREAK'] as const) process.on(signal, () => this.quit());
    // Somebody closed the terminal that the program was started from: no reason to stop. Only Windows ends whatever
    // belongs to a closed console, some seconds from now.
    process.on('SIGHUP', () => process.platform === 'win32' && this.quit());
  }

  get packaged(): boolean {
    return this.system.paths.packaged;
  }

  get version(): string {
    return this.system.paths.version;
  }

  /** Folder for the dumps of the browser; null leaves them where the browser wants them. */
  get crashDumps(): string | null {
    return this.#crashDumps;
  }

  get scaleFactor(): number | null {
    return this.#scaleFactor;
  }

  setIdentity(name: string, windowsIdSuffix?: '.uitest' | '.demoshots' | '.demo'): void {
    this.system.paths.setIdentity(name, windowsIdSuffix);
  }

  path(kind: PathKind): string {
    return this.system.paths.path(kind);
  }

  startCommand(): StartCommand {
    return this.system.paths.startCommand();
  }

  setUserData(folder: string): void {
    this.system.paths.setUserData(folder);
  }

  setCrashDumps(folder: string): string {
    mkdirSync(folder, { recursive: true });
    this.#crashDumps = folder;
    return folder;
  }

  forceScaleFactor(factor: number): void {
    this.#scaleFactor = factor;
  }

  ready(): Promise<void> {
    return this.system.start();
  }

  quit(): void {
    if (!this.#events.emit('beforeQuit')) this.exit(0);
  }

  exit(code: number): never {
    this.system.close();
    process.once('exit', () => this.system.endProcess(code));
    // The browser ends by itself when its pipe closes.
    process.exit(code);
  }

  onBeforeQuit(run: () => void): Off {
    this.#events.on('beforeQuit', run);
    return () => this.#events.off('beforeQuit', run);
  }

  onPageGone(run: (gone: Gone) => void): Off {
    this.#events.on('pageGone', run);
    return () => this.#events.off('pageGone', run);
  }

  onHelperGone(run: (gone: HelperGone) => void): Off {
    this.#events.on('helperGone', run);
    return () => this.#events.off('helperGone', run);
  }

  onMissing(run: (what: string) => void): Off {
    for (const what of this.#missing) run(what);
    this.#events.on('missing', run);
    return () => this.#events.off('missing', run);
  }

  tellPageGone(gone: Gone): void {
    this.#events.emit('pageGone', gone);
  }

  tellHelperGone(gone: HelperGone): void {
    this.#events.emit('helperGone', gone);
  }

  tellMissing(what: string): void {
    if (this.#missing.includes(what)) return;
    this.#missing.push(what);
    this.#events.emit('missing', what);
  }
}
