import {
  connectionClosedError,
  type ExecLimits,
  isConnectionFailure,
  type RemoteExecutor,
  type RemoteShellError,
  type ShellResponse,
} from '../connection.js';

/**
 * Takes note of a connection that fails during a tick, and refuses the tick's further requests. The collectors catch
 * their errors file by file and go on: a lost connection would pass for a machine without repositories, and one that a
 * pause has closed would be opened again by the next file.
 */
export class CountingExecutor implements RemoteExecutor {
  #failure: RemoteShellError | null = null;

  constructor(private readonly shell: RemoteExecutor) {}

  async exec(script: string, limits?: ExecLimits): Promise<ShellResponse> {
    this.throwIfFailed();
    try {
      return await this.shell.exec(script, limits);
    } catch (error) {
      if (isConnectionFailure(error)) this.#failure ??= error;
      throw error;
    }
  }

  beginTick(): void {
    this.#failure = null;
  }

  /** Fails the running tick, also when it is between two requests. */
  abortTick(): void {
    this.#failure ??= connectionClosedError();
  }

  /** For after every step that may have swallowed the failure. */
  throwIfFailed(): void {
    if (this.#failure !== null) throw this.#failure;
  }
}
