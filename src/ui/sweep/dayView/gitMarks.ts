import { GIT_MARKS_SCRIPTS } from '../../../shared/sweep/dayView/gitMarks.js';
import { all, missing, mouse, offerScripts, one } from '../kit.js';
import { columnOf, kindOf } from './dayKit.js';

const litBars = () => all('.bar.is-git-linked', columnOf('dateien')).length;

offerScripts(GIT_MARKS_SCRIPTS, {
  readMarks() {
    const column = columnOf('git');
    if (!column) return missing('there is no Git track');
    const commits = all('.mark.commit', column);
    const ofSize = (size: string) => commits.filter(({ classList }) => classList.contains(`is-${size}`)).length;
    const commitsRight = Math.max(0, ...commits.map((commit) => commit.getBoundingClientRect().right));
    const events = all('.mark.git-event', column).sort(
      (a, b) => a.getBoundingClientRect().top - b.getBoundingClientRect().top,
    );
    return {
      ok: true,
      sizes: { small: ofSize('small'), medium: ofSize('medium'), large: ofSize('large') },
      events: events.map(kindOf),
      withIcon: events.filter((event) => one('svg.git-event-icon path', event)).length,
      eventsRight: events.every((event) => event.getBoundingClientRect().left >= commitsRight - 1),
      lit: litByFirstOf(commits),
      litAfter: litBars(),
    };
  },
});

/** Not every commit has its folders among the bars. */
function litByFirstOf(commits: readonly HTMLElement[]): number {
  for (const commit of commits) {
    mouse(commit, 'mouseenter');
    const lit = litBars();
    mouse(commit, 'mouseleave');
    if (lit > 0) return lit;
  }
  return 0;
}
