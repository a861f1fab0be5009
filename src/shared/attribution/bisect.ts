/**
 * The first index from 0 to `length` for which the test holds, `length` when it holds for none. Once it holds it has to
 * hold for every later index.
 */
export function firstIndexWhere(length: number, holds: (index: number) => boolean): number {
  let low = 0;
  let high = length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (holds(middle)) high = middle;
    else low = middle + 1;
  }
  return low;
}
