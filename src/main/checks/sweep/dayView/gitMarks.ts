import { GIT_MARKS_SCRIPTS, type GitMarks } from '../../../../shared/sweep/dayView/gitMarks.js';
import type { Rule, Sweep } from '../sweep.js';
import { FIXTURE_GIT_EVENTS } from '../syntheticDay/facts.js';
import { json } from '../wording.js';

/** The diamonds and symbols of the Git track, and the files that a commit lights. */
export async function probeGitMarks(sweep: Sweep): Promise<GitMarks | null> {
  if (sweep.isGoneBefore('the Git marks were checked')) return null;
  const answer = await sweep.scripts(GIT_MARKS_SCRIPTS).readMarks();
  const marks = sweep.measured(answer, 'Git marks', 'the renderer did not answer the Git probe');
  if (marks === null) return null;
  const { sizes, events, withIcon, eventsRight, lit, litAfter } = marks;
  const expected = FIXTURE_GIT_EVENTS.map(({ kind }) => kind);
  sweep.expect([
    ...Object.entries(sizes).map(
      ([size, count]): Rule => [count > 0, `the Git track draws no ${size} commit: ${json(sizes)}`],
    ),
    [json(events) === json(expected), `the Git track draws the events ${json(events)} instead of ${json(expected)}`],
    [withIcon === events.length, `${events.length - withIcon} Git event mark(s) without their symbol`],
    [eventsRight, 'a Git event mark stands on the diamonds instead of right of them'],
    [
      lit > 0 && litAfter === 0,
      `hovering a commit lit ${lit} Dateien bar(s) and left ${litAfter} lit after the pointer left`,
    ],
  ]);
  return marks;
}
