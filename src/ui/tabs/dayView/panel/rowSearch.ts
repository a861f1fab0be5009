import { foldText, matchesFolded } from '../../../../shared/day/panelSearch.js';

/** Searches the recorded rows of a day. Every search runs over all of them, so each is folded only once. */
export class RowSearch<Row extends object> {
  readonly #folded = new WeakMap<Row, string>();

  matcher(terms: readonly string[], textOf: (row: Row) => string): (row: Row) => boolean {
    return (row) => {
      let folded = this.#folded.get(row);
      if (folded === undefined) {
        folded = foldText(textOf(row));
        this.#folded.set(row, folded);
      }
      return matchesFolded(terms, folded);
    };
  }
}
