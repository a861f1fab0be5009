import { fieldOf } from '../../core/ipc/payload.js';
import type { TrackerLog } from '../../core/log/processLog.js';
import { describeError } from '../../core/log/redactPaths.js';
import { endNote, type NoteListeners, saveNote } from '../../core/notes/noteActions.js';
import { readNoteContext } from '../../core/notes/noteContext.js';
import { validateNoteWindowHeight } from '../../core/notes/noteRequests.js';
import type { UiLocale } from '../../shared/bridge/status.js';
import type { Off } from '../../shell/contract.js';
import type { RuntimeHost } from '../runtimeHost.js';
import { ChannelFrame, type ChannelFrameOptions } from './channelFrame.js';

export interface NoteIpcContext extends ChannelFrameOptions, Pick<NoteListeners, 'onSaved' | 'onEnded'> {
  readonly host: Pick<RuntimeHost, 'read' | 'use'>;
  readonly log: Pick<TrackerLog, 'write'>;
  readonly locale: () => UiLocale;
  readonly window: { hide(): void; resize(height: number): void };
  /** The clock of every request. */
  readonly nowMs?: () => number;
}

/** Answers the note window. The returned function takes its channels away. */
export function registerNoteIpc(context: NoteIpcContext): Off {
  const { host, locale, log, platform, window, nowMs = Date.now } = context;
  const onFailure = (error: unknown) => log.write('warn', 'notes', describeError(error));
  const listeners: NoteListeners = { ...context, onFailure };
  const frame = new ChannelFrame(context);
  /** What stands in the form. Where closing the window ends its page, nobody else has it. */
  let draft = '';

  frame.handle('note:locale', locale);
  frame.handle('note:context', () => readNoteContext(host, nowMs(), platform, onFailure));
  // Between the runtime and the answer nothing waits: two requests never mix.
  frame.handle('note:save', (payload) => host.use(({ store }) => saveNote(store, payload, nowMs(), listeners)));
  frame.handle('note:end', (payload) => host.use(({ store }) => endNote(store, payload, nowMs(), listeners)));
  frame.handle('note:draft', () => draft);
  frame.handle('note:keep-draft', (payload) => {
    const text = fieldOf(payload, 'text');
    if (typeof text === 'string') draft = text;
  });
  frame.handle('note:close', () => window.hide());
  frame.handle('note:resize', (payload) => {
    const height = validateNoteWindowHeight(fieldOf(payload, 'height'));
    if (height.ok) window.resize(height.value);
  });
  return () => frame.remove();
}
