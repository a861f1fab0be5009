/**
 * Picks one state per step so that the points of the chosen states, less a fixed cost for every change, are as many as
 * possible. A glance at something else therefore changes nothing, lasting evidence does. Of equal paths the one that
 * stays wins, then the state that comes first.
 *
 * @param steps the points of the states, by name or as a number for each in order; one that is missing earns nothing
 */
export function viterbiPath(
  states: readonly string[],
  steps: readonly (ReadonlyMap<string, number> | Float64Array)[],
  switchCost: number,
): string[] {
  const indexOf = new Map(states.map((state, index) => [state, index]));
  // A day has more than a thousand steps and can have as many states: flat tables instead of a map per step.
  const cameFrom = new Int32Array(states.length * steps.length);
  const values = new Float64Array(states.length);
  for (const [step, points] of steps.entries()) {
    const best = indexOfLargest(values);
    const changed = (values[best] ?? 0) - switchCost;
    for (let state = 0; state < states.length; state += 1) {
      const stayed = values[state] ?? 0;
      cameFrom[step * states.length + state] = stayed >= changed ? state : best;
      values[state] = Math.max(stayed, changed);
    }
    for (const [state, earned] of points.entries()) {
      const index = typeof state === 'number' ? state : indexOf.get(state);
      if (index !== undefined) values[index] = (values[index] ?? 0) + earned;
    }
  }

  const path: string[] = [];
  let state = indexOfLargest(values);
  for (let step = steps.length - 1; step >= 0; step -= 1) {
    const name = states[state];
    if (name === undefined) return [];
    path.push(name);
    state = cameFrom[step * states.length + state] ?? state;
  }
  return path.reverse();
}

/** The first of the largest values. */
function indexOfLargest(values: Float64Array): number {
  let largest = 0;
  for (let i = 1; i < values.length; i += 1) {
    if ((values[i] ?? 0) > (values[largest] ?? 0)) largest = i;
  }
  return largest;
}
