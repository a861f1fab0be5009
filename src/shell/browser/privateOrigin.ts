import type { PageUrl } from '../contract.js';

const SCHEME_ORIGIN = 'app://tracker';
/** A name that no name server knows. The browser treats it as any secure site; every request for it ends here. */
const BROWSER_ORIGIN = 'https://tracker.novlet.invalid';

/** The address under which the browser loads a page of the program. */
export function toBrowserUrl(url: PageUrl): string {
  return BROWSER_ORIGIN + url.slice(SCHEME_ORIGIN.length);
}

/** The address by which the program knows a document; foreign ones stay as they are. */
export function fromBrowserUrl(url: string): string {
  return isOwnUrl(url) ? SCHEME_ORIGIN + url.slice(BROWSER_ORIGIN.length) : url;
}

/** Whether a request is for the pages of the program. */
export function isOwnUrl(url: string): boolean {
  return url.startsWith(`${BROWSER_ORIGIN}/`);
}
