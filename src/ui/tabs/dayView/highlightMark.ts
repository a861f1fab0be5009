/**
 * Marks a word or a row as the one whose band is on the axis.
 *
 * @param alsoSelected it stands for the clicked legend entry, which marks it without a band
 */
export function markHighlightNode(element: HTMLElement, selected: boolean, alsoSelected = false): void {
  const isMarked = selected || alsoSelected;
  element.classList.toggle('is-selected', isMarked);
  if (element.role === 'treeitem') element.ariaSelected = String(isMarked);
  else if (element.role === 'button' || element instanceof HTMLButtonElement) element.ariaPressed = String(isMarked);
}
