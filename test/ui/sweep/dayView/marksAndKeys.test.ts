import { probeGitMarks } from '../../../../src/main/checks/sweep/dayView/gitMarks.js';
import { probeNestedHint } from '../../../../src/main/checks/sweep/dayView/nestedHint.js';
import { probeSharedColours } from '../../../../src/main/checks/sweep/dayView/sharedColours.js';
import { probeTimelineKeys } from '../../../../src/main/checks/sweep/dayView/timelineKeys.js';
import { sabotages } from '../sabotage.js';

sabotages(probeSharedColours, [
  {
    name: 'columns that colour a context each in their own way, a dark label, and marks of no workspace',
    css: '.bar-label { color: black !important }',
    afterEveryDraw: () => {
      const paint = (selector: string, colour = 'red') =>
        document.querySelector<HTMLElement>(selector)?.style.setProperty('--c', colour);
      const stash = document.querySelector<HTMLElement>('.mark.is-stash');
      paint('.bar.folder[aria-label="Ordner Lager-Import"]', stash?.style.getPropertyValue('--c'));
      paint('.bar.folder[aria-label="Ordner Aurora.Web"]');
      paint('.bar.session[data-legend-key*="Helios"]');
      paint('.mark.is-rebase');
      stash?.removeAttribute('data-claude-key');
    },
    lines: [
      /^the context Aurora.Web is not one colour in every column: \{"Kontext":(".+"),"Claude":\1,"Git":\1,"Dateien":"red"\}$/,
      /^a Git mark in \S+Helios-feat-zeitplan is coloured "red" with key "repo:\S+" and Kontext "Helios" instead of /,
      /^the Claude session in the Helios worktree is not in the Helios colour /,
      'only the marks of the Helios worktree may belong to its Claude workspace',
      /^the folder Lager-Import, which belongs to no context, is coloured "var\(--w\d\)" like a context$/,
      'the label on --w1 (#72bf44) is rgb(0, 0, 0), not white',
      /^the Claude entry of the Helios worktree highlights the Git marks .* instead of its 5$/,
    ],
  },
]);

sabotages(probeGitMarks, [
  {
    name: 'a missing size, event and symbol, events on the diamonds, and a light that stays on',
    css: '.mark.git-event { margin-left: -20px }',
    inPage: () => addEventListener('mouseleave', (event) => event.stopPropagation(), true),
    afterEveryDraw: () => {
      for (const gone of document.querySelectorAll('.commit.is-large, .is-stash, .is-push svg')) gone.remove();
    },
    lines: [
      'the Git track draws no large commit: {"small":4,"medium":4,"large":0}',
      'the Git track draws the events ["pull","rebase","merge","push"] instead of ["pull","stash","rebase","merge","push"]',
      '1 Git event mark(s) without their symbol',
      'a Git event mark stands on the diamonds instead of right of them',
      /^hovering a commit lit (\d+) Dateien bar\(s\) and left \1 lit after the pointer left$/,
    ],
  },
]);

sabotages(probeNestedHint, [
  {
    name: 'the tooltip of a row that stays open over its caret, and after the pointer has left',
    inPage: () => {
      addEventListener('mouseleave', (event) => event.stopPropagation(), true);
      addEventListener(
        'mouseenter',
        (event) => (event.target as Element).matches?.('.ftree-caret') && event.stopPropagation(),
        true,
      );
    },
    lines: [
      /^nested hint: the row tooltip closes at once when the pointer is on the caret fails - .{515}$/,
      /^nested hint: the caret shows its own hint after the delay fails - /,
      /^nested hint: leaving the row closes the box and nothing points to it any more fails - /,
    ],
  },
]);

sabotages(probeTimelineKeys, [
  {
    name: 'a second tab stop, missing names, three dead keys, and a ring and a focus that get lost',
    css: '@media (max-width: 1300px) { .tl-focus-ring { translate: 100px 0 } }',
    inPage: () => {
      addEventListener(
        'keydown',
        (event) => ['ArrowDown', 'End', 'ArrowLeft'].includes(event.key) && event.stopPropagation(),
        true,
      );
      Object.assign(Reflect.get(globalThis, 'trackerTest'), {
        redraw: () => (document.activeElement as HTMLElement).blur(),
      });
    },
    afterEveryDraw: () => {
      document.querySelector('.mark.is-push')?.setAttribute('tabindex', '0');
      document.querySelector('.tl-col.is-wlan')?.removeAttribute('aria-label');
      document.querySelector('.timeline')?.removeAttribute('aria-labelledby');
      document.querySelector('.day-total')?.setAttribute('tabindex', '-1');
    },
    lines: [
      'timeline keys: 10 tab stop(s) in the timeline for 9 track(s), 1 track(s) without exactly one',
      'timeline keys: 1 track column(s) are no named group',
      'timeline keys: the timeline is no region named by a heading',
      'timeline keys: 3 of 4 totals reachable by the keyboard',
      /^timeline keys: arrow down does not walk to the next entry /,
      /^timeline keys: End does not reach the last entry of the track - .*"last":false/,
      /^timeline keys: arrow left does not walk back - /,
      /^timeline keys: the ring does not follow its entry when the window gets narrower - .*"ringAround":false/,
      'timeline keys: a redraw throws the focus out of the track it was in - {"inTimeline":false,"inHeads":false}',
    ],
  },
]);
