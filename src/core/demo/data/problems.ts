/** Something wrong in the demo's files, told so that somebody who is no developer can mend it. */
export interface DemoProblem {
  /** Relative to the demo's folder, always with `/`. */
  readonly file: string;
  /** Such as `blocks[3].commits[0].at`; empty for the file as a whole. */
  readonly path: string;
  readonly message: string;
}

/** The keys and list indexes that lead from the top of a file to a value. */
export type Place = readonly PropertyKey[];

/** A problem of the file that is being checked. */
export type Finding = readonly [place: Place, message: string];

/** Carries the problems of all files, so that they can be mended at once. */
export class DemoValidationError extends Error {
  override readonly name = 'DemoValidationError';

  constructor(readonly problems: readonly DemoProblem[]) {
    super(['Invalid demo data:', ...problems.map(formatProblem)].join('\n  '));
  }
}

export function formatProblem({ file, path, message }: DemoProblem): string {
  return path === '' ? `${file}: ${message}` : `${file}: ${path}: ${message}`;
}

export function formatPlace(place: Place): string {
  return place
    .map((step, index) => (typeof step === 'number' ? `[${step}]` : `${index === 0 ? '' : '.'}${String(step)}`))
    .join('');
}
