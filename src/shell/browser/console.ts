import type { Protocol } from 'devtools-protocol';
import type { WindowEvents } from '../contract.js';
import type { DevToolsSession } from './devtools.js';
import { fromBrowserUrl } from './privateOrigin.js';

interface Place {
  readonly url?: string;
  readonly lineNumber?: number;
}

/** The console of a page has three sources: calls of its scripts, uncaught errors, and what the browser itself says. */
export function followConsole(session: DevToolsSession, run: WindowEvents['console']): void {
  const tell = (level: 'error' | 'warning' | 'info', text: string, place: Place | undefined) =>
    // The browser counts lines from zero, people from one.
    run(level, text, place?.lineNumber === undefined ? 0 : place.lineNumber + 1, fromBrowserUrl(place?.url ?? ''));
  session.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
    const level = type === 'error' || type === 'assert' ? 'error' : type === 'warning' ? 'warning' : 'info';
    tell(level, args.map(textOf).join(' '), stackTrace?.callFrames[0]);
  });
  session.on('Runtime.exceptionThrown', ({ exceptionDetails }) => {
    tell('error', describeException(exceptionDetails), exceptionDetails);
  });
  session.on('Log.entryAdded', ({ entry }) => {
    const level = entry.level === 'error' || entry.level === 'warning' ? entry.level : 'info';
    tell(level, entry.text, entry);
  });
}

export function describeException({ text, exception }: Protocol.Runtime.ExceptionDetails): string {
  return exception ? textOf(exception) : text;
}

function textOf(value: Protocol.Runtime.RemoteObject): string {
  return value.type === 'string'
    ? String(value.value)
    : (value.description ?? JSON.stringify(value.value) ?? value.type);
}
