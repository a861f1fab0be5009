import { FILES_BOX_SCRIPTS, type FilesBoxAction, type Touched } from '../../../shared/sweep/dayView/filesBox.js';
import { all, frames, hook, leave, missing, mouse, offerScripts, one, pressKey, touch } from '../kit.js';
import { axisOf, columnOf, inDay } from './dayKit.js';
import { BURSTS_TREE, filesBoxState, rowLabel, rowWithKey } from './filesBoxState.js';
import { bandBoxes, FILES_TREE, folderOf } from './panelKit.js';

/** What a gesture was made on, or why it could not be made. */
type Outcome = Partial<Touched> | string;

const NOTHING: Touched = { clicked: '', clickedKey: '', clickedRinged: false, hoverHighlight: '', hoverBoxes: -1 };
const ROOM_ABOVE_PX = 20;
const INSIDE_EDGE_PX = 5;

offerScripts(FILES_BOX_SCRIPTS, {
  async act(action) {
    if (!one('main #panel-heute')) return missing('the day view is missing');
    const outcome = perform(action);
    if (typeof outcome === 'string') return missing(outcome);
    const state = filesBoxState({ ...NOTHING, ...outcome });
    if (!state) return missing(`the Dateien track, its header or the right panel is missing after ${action.kind}`);
    await frames();
    return { ok: true, ...state };
  },

  gutterPoints(fromMinutes, toMinutes) {
    const [scroller, body, gutter] = ['.tl-scroll', '.tl-body', '.tl-body .tl-gutter'].map(inDay);
    if (!scroller || !body || !gutter) return null;
    const { offsetOf } = axisOf(body);
    scroller.scrollTop = offsetOf(fromMinutes) - ROOM_ABOVE_PX;
    const visible = scroller.getBoundingClientRect();
    const { top, left, width } = gutter.getBoundingClientRect();
    return {
      x: Math.round(left + width / 2),
      from: Math.round(Math.max(visible.top + INSIDE_EDGE_PX, top + offsetOf(fromMinutes))),
      to: Math.round(Math.min(visible.bottom - INSIDE_EDGE_PX, top + offsetOf(toMinutes))),
    };
  },
});

function perform(action: FilesBoxAction): Outcome {
  const tree = inDay(FILES_TREE);
  switch (action.kind) {
    case 'measure':
      return {};
    case 'track-click':
      return clickBlock(action.name, action.ctrl ?? false);
    case 'select-minutes':
      return select(action.from, action.to);
    case 'word-click':
      return clickWord();
    case 'burst-click': {
      const bursts = inDay(BURSTS_TREE);
      const row = action.key === undefined ? one('.ftree-row[aria-expanded]', bursts) : rowWithKey(action.key, bursts);
      return row ? clickChevron(row, 'Sammeländerungen') : 'no row of the Sammeländerungen that opens and closes';
    }
    case 'row-click': {
      const row = {
        key: rowWithKey(action.key, tree),
        file: one('.ftree-row.is-file', tree),
        'closed-folder': one('.ftree-row.is-folder[aria-expanded="false"]', tree) ?? one('.ftree-row.is-folder', tree),
      }[action.which];
      return row ? clickChevron(row, 'Dateien box') : `no ${action.which} row in the Dateien box`;
    }
    case 'row-band':
    case 'row-hover': {
      const row = rowWithKey(action.key, tree);
      if (!row) return `no row "${action.key}" in the Dateien box`;
      return action.kind === 'row-band' ? clickLabel(row) : pointAt(row);
    }
    case 'row-key': {
      const row = one('.ftree-row:focus-within', tree) ?? one('.ftree-row', tree);
      return row ? pressOn(row, action.key) : `no row in the Dateien box to press ${action.key} on`;
    }
  }
}

/** The tallest of that folder. */
function clickBlock(name: string, ctrlKey: boolean): Outcome {
  const [block] = all('.bar.folder', columnOf('dateien'))
    .filter((each) => folderOf(each) === name)
    .sort((a, b) => b.offsetHeight - a.offsetHeight);
  if (!block) return `no folder block "${name}" in the Dateien track`;
  mouse(block, 'click', { ctrlKey });
  return { clicked: name, clickedRinged: block.matches('.is-selected') };
}

function select(from: number, to: number): Outcome {
  const day = hook();
  if (!day) return 'the test hook is missing';
  day.clearSelection();
  return day.selectMinutes(from, to) ? {} : 'the test hook selected nothing';
}

/** The marked one, whose band then goes, or else the first. */
function clickWord(): Outcome {
  const word = inDay('.tagcloud .kw.is-selected') ?? inDay('.tagcloud .kw');
  if (!word) return 'the tag cloud has no word to click';
  word.click();
  return { clicked: word.dataset['keyword'] ?? '' };
}

function clickChevron(row: HTMLElement, place: string): Outcome {
  const chevron = one('button.ftree-caret', row);
  if (!chevron) return `the row "${rowLabel(row)}" of the ${place} has no chevron to click`;
  chevron.click();
  return named(row);
}

function clickLabel(row: HTMLElement): Outcome {
  (one('.ftree-label', row) ?? row).click();
  return named(row);
}

function pointAt(row: HTMLElement): Outcome {
  touch(row);
  const band = { hoverHighlight: inDay('.tl-keywords')?.dataset['highlightId'] ?? '', hoverBoxes: bandBoxes().length };
  leave(row);
  return { ...named(row), ...band };
}

function pressOn(row: HTMLElement, key: string): Outcome {
  row.focus();
  pressKey(row, key);
  return named(row);
}

function named(row: HTMLElement): Partial<Touched> {
  return { clicked: rowLabel(row), clickedKey: row.dataset['key'] ?? '' };
}
