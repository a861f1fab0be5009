export type ResponseHeaders = Readonly<Record<string, string>>;

/** The answer to a request. */
export interface RouteResult {
  readonly status: number;
  /** What is sent as JSON; absent for an answer without content. */
  readonly body?: object;
  /** These replace headers of the same name that every answer to the caller has. */
  readonly headers?: ResponseHeaders;
  /** What the access log says, where that is more than "served". */
  readonly outcome?: string;
  readonly logDetail?: string;
  /** Keeps the request out of the access log. */
  readonly quiet?: boolean;
}

/** The form of every refusal; `outcome` where the access log tells more than the caller learns. */
export function errorResult(
  status: number,
  code: string,
  message: string,
  more: Pick<RouteResult, 'headers' | 'outcome'> = {},
): RouteResult {
  return { status, body: { error: { code, message } }, outcome: code, ...more };
}

export const METHOD_NOT_ALLOWED = errorResult(405, 'method_not_allowed', 'Only GET and OPTIONS are allowed.', {
  headers: { Allow: 'GET, OPTIONS' },
});

export function unauthorized(message: string, outcome = 'unauthorized'): RouteResult {
  return errorResult(401, 'unauthorized', message, { headers: { 'WWW-Authenticate': 'Bearer' }, outcome });
}
