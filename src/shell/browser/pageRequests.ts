import type { Protocol } from 'devtools-protocol';
import type { Icon } from '../contract.js';
import type { DevToolsSession } from './devtools.js';
import type { PageFile, PageFolder } from './pageFolder.js';
import { isOwnUrl } from './privateOrigin.js';

/** Answers every request of a page before it reaches the network: from the page folder, or with a refusal. */
export function answerRequests(session: DevToolsSession, pages: PageFolder, icon: Icon | undefined): void {
  session.on('Fetch.requestPaused', (paused) => {
    // A page that has gone needs no answer.
    answer(session, pages, icon, paused).catch(() => {});
  });
}

async function answer(
  session: DevToolsSession,
  pages: PageFolder,
  icon: Icon | undefined,
  { requestId, request, resourceType }: Protocol.Fetch.RequestPausedEvent,
): Promise<void> {
  if (!isOwnUrl(request.url)) {
    // An aborted navigation leaves the page as it is.
    const errorReason = resourceType === 'Document' ? 'Aborted' : 'BlockedByClient';
    await session.send('Fetch.failRequest', { requestId, errorReason });
    return;
  }
  const { pathname } = new URL(request.url);
  // The browser asks for this by itself, and dresses the window in the answer.
  const file = pathname === '/favicon.ico' ? iconFile(icon) : await pages.read(pathname);
  await session.send('Fetch.fulfillRequest', {
    requestId,
    responseCode: file ? 200 : 404,
    responseHeaders: [
      { name: 'Content-Type', value: file?.type ?? 'text/plain' },
      { name: 'Cache-Control', value: 'no-store' },
    ],
    body: file?.body.toString('base64') ?? '',
  });
}

/** An empty answer stands for no icon: a refusal would be an error on the page's console. */
function iconFile(icon: Icon | undefined): PageFile {
  const largest = icon?.png.toSorted((a, b) => b.scale - a.scale)[0];
  return { type: 'image/png', body: Buffer.from(largest?.bytes ?? []) };
}
