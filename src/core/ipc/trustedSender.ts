const MAX_URL_LENGTH = 4096;

export interface TrustedUrlOptions {
  /** With the colon, such as `app:`. */
  readonly allowedProtocols?: readonly string[];
  /** For a file system that does not tell letter cases apart. */
  readonly caseInsensitive?: boolean;
}

/** Tells whether a document may call: its address, without query and fragment, has to be one of the allowed ones. */
export function isTrustedRendererUrl(
  rawUrl: unknown,
  allowedUrls: readonly string[],
  { allowedProtocols = ['file:'], caseInsensitive = false }: TrustedUrlOptions = {},
): boolean {
  if (typeof rawUrl !== 'string' || rawUrl.length > MAX_URL_LENGTH || !URL.canParse(rawUrl)) return false;
  const url = new URL(rawUrl);
  if (!allowedProtocols.includes(url.protocol)) return false;
  url.search = '';
  url.hash = '';
  const comparable = (text: string) => (caseInsensitive ? text.toLowerCase() : text);
  return allowedUrls.some((allowed) => comparable(allowed) === comparable(url.href));
}
