import { isTrustedRendererUrl } from '../../core/ipc/trustedSender.js';
import { shuttingDownError } from '../../core/runtime/quitState.js';
import type { Off, Sender, ShellChannels } from '../../shell/contract.js';

export interface ChannelFrameOptions {
  readonly channels: ShellChannels;
  readonly platform: NodeJS.Platform;
  /** The pages whose top frame may call. */
  readonly trustedUrls: readonly string[];
  readonly isShuttingDown?: () => boolean;
}

/** The channels of one window: they answer its own page only, and nobody while the program quits. */
export class ChannelFrame {
  readonly #registered: Off[] = [];

  constructor(private readonly options: ChannelFrameOptions) {}

  /** `run` gets the payload alone. What it throws rejects the request with that message. */
  handle(channel: string, run: (payload: unknown) => unknown): void {
    const { channels, isShuttingDown } = this.options;
    const off = channels.handle(channel, async (sender, payload) => {
      if (!this.#isTrusted(sender)) throw new Error('untrusted sender');
      if (isShuttingDown?.()) throw shuttingDownError();
      return run(payload);
    });
    this.#registered.push(off);
  }

  /** For a report without an answer, which is taken while the program quits as well. */
  on(channel: string, run: (payload: unknown) => void): void {
    const off = this.options.channels.on(channel, (sender, payload) => {
      if (this.#isTrusted(sender)) run(payload);
    });
    this.#registered.push(off);
  }

  /** Takes every channel away, so that another frame can register them. */
  remove(): void {
    for (const off of this.#registered.splice(0)) off();
  }

  #isTrusted({ url, isMainFrame }: Sender): boolean {
    return (
      isMainFrame &&
      isTrustedRendererUrl(url, this.options.trustedUrls, {
        allowedProtocols: ['app:'],
        caseInsensitive: this.options.platform === 'win32',
      })
    );
  }
}
