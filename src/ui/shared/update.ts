// Most pushes bring no news. What is written anew has the page's styles worked out again, and a status line read out
// again: these write only what differs.

export function setText(element: Element, text: string): void {
  if (element.textContent !== text) element.textContent = text;
}

export function setHidden(element: HTMLElement, hidden: boolean): void {
  if (element.hidden !== hidden) element.hidden = hidden;
}
