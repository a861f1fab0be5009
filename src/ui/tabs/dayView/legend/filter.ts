import { matchesSource } from '../../../../shared/day/daySources.js';
import type { DayViewHost } from '../contract.js';
import { sameFilter } from '../viewState.js';

const LANE_CLASSES = { column: 'is-filtering', item: 'is-dimmed' };
/** The highlight of a machine has classes of its own: it works in the same columns as those of the lanes. */
const MACHINE_CLASSES = { column: 'is-source-filtering', item: 'is-source-dimmed' };

/** Dims what does not belong to the hovered or else the clicked entry. Only classes change, so nothing moves. */
export function drawFilter({ drawn, highlight, stickyFilter }: DayViewHost): void {
  const { lane, key = '' } = drawn.hoverFilter ?? stickyFilter ?? {};
  for (const [own, columns] of drawn.filterTargets) {
    const belongs = own === lane ? (data: DOMStringMap) => data['legendKey'] === key : null;
    for (const column of columns) dim(column, '.bar', LANE_CLASSES, belongs);
  }
  for (const column of new Set(drawn.filterFollowers.map(({ element }) => element))) {
    const follower = drawn.filterFollowers.find((other) => other.element === column && other.lane === lane);
    dim(column, '.mark', LANE_CLASSES, follower ? (data) => data[follower.attribute] === key : null);
  }
  for (const column of drawn.sourceTargets) {
    const belongs = lane === 'rechner' ? (data: DOMStringMap) => matchesSource(data['sources'], key) : null;
    dim(column, '.band, .bar, .mark', MACHINE_CLASSES, belongs);
  }
  for (const entry of drawn.legendEntries) {
    const { element } = entry;
    const hasBand = highlight !== null && element.dataset['highlightId'] === highlight.id;
    const isSelected = hasBand || sameFilter(entry, stickyFilter);
    element.classList.toggle('is-selected', isSelected);
    element.ariaPressed = String(isSelected);
  }
}

/** @param belongs tells by its data whether an item stays lit; null lights all */
function dim(
  column: Element,
  items: string,
  classes: typeof LANE_CLASSES,
  belongs: ((data: DOMStringMap) => boolean) | null,
): void {
  if (!belongs && !column.classList.contains(classes.column)) return;
  column.classList.toggle(classes.column, belongs !== null);
  for (const item of column.querySelectorAll<HTMLElement>(items)) {
    item.classList.toggle(classes.item, belongs !== null && !belongs(item.dataset));
  }
}
