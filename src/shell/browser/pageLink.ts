import { readFile } from 'node:fs/promises';
import { promisify } from 'node:util';
import { deflateRaw } from 'node:zlib';
import { errorText } from '../../shared/base/text.js';
import type { PageMessage, ShellMessage } from '../../shared/bridge/wire.js';
import type { Json, Sender } from '../contract.js';
import type { ChannelRegistry } from './channels.js';
import type { DevToolsSession } from './devtools.js';
import { fromBrowserUrl, isOwnUrl } from './privateOrigin.js';

const SEND = 'novletShellSend';
const RECEIVE = 'novlet.shell.receive';
/** Shorter texts travel faster as they are. */
const DEFLATE_FROM_CHARS = 100_000;

const deflate = promisify(deflateRaw);

export interface PageLinkEvents {
  window(message: Extract<PageMessage, { kind: 'window' }>): void;
  broken(message: string): void;
}

/** Carries requests, answers and pushes between the channels and the scripts of one window. */
export class PageLink {
  readonly #frames = new Map<string, Sender>();
  readonly #contexts = new Map<number, { readonly uniqueId: string; readonly frameId: string }>();
  /** Deflating takes a moment: whatever is sent after a long message waits for it. */
  #last: Promise<void> | null = null;

  constructor(
    private readonly session: DevToolsSession,
    private readonly channels: ChannelRegistry,
    private readonly events: PageLinkEvents,
  ) {
    session.on('Page.frameNavigated', ({ frame }) => {
      const url = fromBrowserUrl(frame.url + (frame.urlFragment ?? ''));
      // A document that is not ours has nothing to say.
      if (isOwnUrl(frame.url)) this.#frames.set(frame.id, { url, isMainFrame: frame.parentId === undefined });
      else this.#frames.delete(frame.id);
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      const frame = this.#frames.get(frameId);
      if (frame) this.#frames.set(frameId, { ...frame, url: fromBrowserUrl(url) });
    });
    session.on('Page.frameDetached', ({ frameId }) => this.#frames.delete(frameId));
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const { frameId, isDefault } = context.auxData as { frameId: string; isDefault: boolean };
      // The others belong to tools, such as an inspector.
      if (isDefault) this.#contexts.set(context.id, { uniqueId: context.uniqueId, frameId });
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      this.#contexts.delete(executionContextId);
    });
    session.on('Runtime.executionContextsCleared', () => this.#contexts.clear());
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name === SEND) this.#take(JSON.parse(payload) as PageMessage, executionContextId);
    });
  }

  /** Puts the scripts in front of those of every document to come. */
  async install(scripts: string): Promise<void> {
    await Promise.all([
      this.session.send('Runtime.addBinding', { name: SEND }),
      this.session.send('Page.addScriptToEvaluateOnNewDocument', { source: scripts }),
    ]);
  }

  push(channel: string, payload: Json): void {
    for (const [id, { frameId }] of this.#contexts) {
      const frame = this.#frames.get(frameId);
      if (frame?.isMainFrame) this.#tell(id, { kind: 'push', channel, payload });
    }
  }

  #take(message: PageMessage, contextId: number): void {
    const sender = this.#frames.get(this.#contexts.get(contextId)?.frameId ?? '');
    // The frame went while its message was on the way.
    if (!sender) return;
    switch (message.kind) {
      case 'request':
        this.channels
          .answer(message.channel, sender, message.payload)
          .then((value) => this.#tell(contextId, { kind: 'answer', id: message.id, value }))
          .catch((error: unknown) => {
            const text = errorText(error);
            this.#tell(contextId, { kind: 'refusal', id: message.id, message: text });
          });
        break;
      case 'report':
        this.channels.report(message.channel, sender, message.payload);
        break;
      case 'window':
        this.events.window(message);
        break;
      case 'broken':
        this.events.broken(message.message);
    }
  }

  #tell(contextId: number, message: ShellMessage): void {
    const uniqueContextId = this.#contexts.get(contextId)?.uniqueId;
    if (uniqueContextId === undefined) return;
    const text = JSON.stringify(message);
    const post = (value: string): void => {
      this.session
        .send('Runtime.callFunctionOn', {
          functionDeclaration: `function (text) { globalThis[Symbol.for('${RECEIVE}')]?.(text); }`,
          arguments: [{ value }],
          uniqueContextId,
        })
        // A page that has gone needs no answer.
        .catch(() => {});
    };
    if (!this.#last && text.length < DEFLATE_FROM_CHARS) {
      post(text);
      return;
    }
    const packed = text.length < DEFLATE_FROM_CHARS ? text : pack(text);
    const turn: Promise<void> = (this.#last ?? Promise.resolve())
      .then(async () => post(await packed))
      .finally(() => {
        if (this.#last === turn) this.#last = null;
      });
    this.#last = turn;
  }
}

async function pack(text: string): Promise<string> {
  return (await deflate(text, { level: 1 })).toString('base64');
}

/**
 * The shell's own script and the bridge script of a window, in a closure with the shell's end of the line: the way out
 * leaves the page's reach, of the way in stays a function behind a symbol.
 */
export async function readScripts(bridgeFile: string, hasDevTools: boolean): Promise<string> {
  const [own, bridge] = await Promise.all([
    readFile(new URL('../../bridge/windowBridge.js', import.meta.url), 'utf8'),
    readFile(bridgeFile, 'utf8'),
  ]);
  // The blank page with which a window opens may run this too, and must not ask before it is left.
  return `(() => {
if (location.protocol === 'data:') return;
const send = globalThis.${SEND};
delete globalThis.${SEND};
let take = () => {};
Object.defineProperty(globalThis, Symbol.for('${RECEIVE}'), { value: (text) => take(text) });
const novletShell = { send: (text) => send(text), receive: (run) => { take = run; }, hasDevTools: ${hasDevTools} };
${own}
try {
${bridge}
} catch (error) {
send(JSON.stringify({ kind: 'broken', message: String(error) }));
}
})();`;
}
