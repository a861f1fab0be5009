import { trimEndOf } from '../../shared/base/text.js';

/** The path of a request target as it was sent; nothing is decoded. */
export function targetPath(target: string): string {
  return withoutFragment(target).split('?', 1)[0] || '/';
}

/** The path as the routes are named: without slashes at its end. */
export function routePath(target: string): string {
  const path = targetPath(target);
  return path === '/' ? path : trimEndOf(path, '/');
}

export function targetQuery(target: string): URLSearchParams {
  const whole = withoutFragment(target);
  const begin = whole.indexOf('?');
  return new URLSearchParams(begin < 0 ? '' : whole.slice(begin + 1));
}

function withoutFragment(target: string): string {
  return target.split('#', 1)[0] ?? '';
}
