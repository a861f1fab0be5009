import { type ChildProcess, spawn } from 'node:child_process';

/**
 * Makes the system wait with its sleep until `release`, for as long as it puts up with that (five seconds). The lock is
 * an open file handle, which Node cannot receive over the bus; the system's own tool holds it for us. It ends with the
 * pipe to it, so it never outlives this process.
 */
export class SleepInhibitor {
  #holder: ChildProcess | null = null;

  constructor(private readonly who: string) {}

  hold(): void {
    if (this.#holder) return;
    const why = 'Closes the running records';
    const holder = spawn(
      'systemd-inhibit',
      ['--what=sleep', '--mode=delay', `--who=${this.who}`, `--why=${why}`, 'cat'],
      { stdio: ['pipe', 'ignore', 'ignore'] },
    );
    this.#holder = holder;
    // Without the tool the system sleeps when it likes; the signal still comes.
    holder.on('error', () => {});
    holder.stdin.on('error', () => {});
    holder.unref();
  }

  release(): void {
    this.#holder?.stdin?.destroy();
    this.#holder = null;
  }
}
