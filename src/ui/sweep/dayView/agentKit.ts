import { all } from '../kit.js';
import { columnOf, headOf } from './dayKit.js';

// What reading the agent tracks and folding them share.

const SLACK_PX = 0.5;

export function sessionBars(track: 'claude' | 'codex'): HTMLElement[] {
  return all('.bar.session', columnOf(track));
}

export function sessionOf(bar: HTMLElement): string {
  return bar.dataset['session'] ?? '';
}

/** Tells the columns apart. */
export function leftOf(element: Element): number {
  return Math.round(element.getBoundingClientRect().left);
}

export function liesWithin(inner: Element, outer: Element, direction: 'across' | 'down'): boolean {
  const [from, to] = direction === 'across' ? (['left', 'right'] as const) : (['top', 'bottom'] as const);
  const [inside, around] = [inner.getBoundingClientRect(), outer.getBoundingClientRect()];
  return inside[from] >= around[from] - SLACK_PX && inside[to] <= around[to] + SLACK_PX;
}

/** Tooltips of the browser in the heads of both tracks. */
export function nativeTitlesInHeads(): number {
  return [headOf('claude'), headOf('codex')]
    .flatMap((head) => (head ? [head, ...all('*', head)] : []))
    .filter((element) => element.matches('title, [title]:not([title=""])')).length;
}
