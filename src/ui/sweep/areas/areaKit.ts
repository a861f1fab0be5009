import { one } from '../kit.js';

/** The key by which the focused control keeps the focus through a drawing; empty without one. */
export function focusKey(): string {
  return document.activeElement?.getAttribute('data-focus') ?? '';
}

export function isShown(element: Element | null): boolean {
  return (element?.getBoundingClientRect().height ?? 0) > 0;
}

/** Its trimmed text; empty while it is hidden or missing. */
export function shownText(element: Element | null): string {
  return (isShown(element) && element?.textContent?.trim()) || '';
}

export function isInHidden(element: Element | null): boolean {
  return Boolean(element?.closest('[hidden]'));
}

export function liesInRail(element: Element): boolean {
  const rail = one('.rail')?.getBoundingClientRect();
  const { left, right } = element.getBoundingClientRect();
  return rail !== undefined && left >= rail.left && right <= rail.right;
}

/** Whether the image loads, and has anything to show. */
export function loads(image: HTMLImageElement): Promise<boolean> {
  return image.decode().then(
    () => image.naturalWidth > 0,
    () => false,
  );
}
