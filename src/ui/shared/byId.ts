/** An element that the page itself carries. */
export function byId(id: string): HTMLElement {
  const element = document.getElementById(id);
  if (!element) throw new Error(`the document is missing #${id}`);
  return element;
}
