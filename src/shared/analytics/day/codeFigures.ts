import { type AttrSignal, textField } from '../../attribution/attrSignal.js';
import { lastPathSegment } from '../../attribution/paths.js';
import { sumBy, tallyAmounts } from '../amounts.js';
import type { DayAnalytics } from '../dayAnalytics.js';
import { countByHour } from './byHour.js';
import type { DayRows } from './dayRows.js';

/** The commits, checkouts and file changes that begin on the day. */
export function codeFigures(rows: DayRows, contextOf: (path: string) => string) {
  const commits = distinctCommits(rows.beginning('git.commit'), contextOf);
  const changes = rows.beginning('file.changed').map((row) => ({
    path: textField(row, 'FilePath'),
    count: changeCount(row),
    isBurst: row.data['burst'] === true,
  }));
  const files = changes.filter(({ isBurst }) => !isBurst);
  const bursts = changes.filter(({ isBurst }) => isBurst);
  return {
    commits: commits.length,
    commitsByContext: tallyAmounts(commits.map(({ contextKey }) => [contextKey, 1])),
    commitsByHour: countByHour(commits.map(({ atMs }) => atMs)),
    checkouts: rows.beginning('git.checkout').length,
    fileChanges: sumBy(files, ({ count }) => count),
    fileChangesByContext: tallyAmounts(files.map(({ path, count }) => [contextOf(path), count])),
    fileChangesByExt: tallyAmounts(files.map(({ path, count }) => [fileExtension(path), count])),
    burstChanges: sumBy(bursts, ({ count }) => count),
  } satisfies Partial<DayAnalytics>;
}

/** In lower case, without the dot; empty for a name such as "README" or ".gitignore". */
export function fileExtension(path: string): string {
  const name = lastPathSegment(path);
  const dot = name.lastIndexOf('.');
  return dot > 0 ? name.slice(dot + 1).toLowerCase() : '';
}

/** Two work trees of one repository may both report a commit. */
function distinctCommits(rows: readonly AttrSignal[], contextOf: (path: string) => string) {
  const seen = new Set<string>();
  return rows.flatMap((row) => {
    const contextKey = contextOf(textField(row, 'ArtifactUri'));
    const id = textField(row, 'Id');
    const identity = `${contextKey}\0${id}`;
    if (id !== '' && seen.has(identity)) return [];
    seen.add(identity);
    return { contextKey, atMs: row.beginMs };
  });
}

function changeCount({ data: { count } }: AttrSignal): number {
  return typeof count === 'number' && Number.isFinite(count) && count > 0 ? Math.round(count) : 1;
}
