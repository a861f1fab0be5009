import {
  type GitMark,
  type LabelInk,
  SHARED_COLOURS_SCRIPTS,
  type SharedColours,
} from '../../../shared/sweep/dayView/sharedColours.js';
import { append, el } from '../../shared/elements.js';
import { all, missing, offerScripts, one, openTooltip, textOf } from '../kit.js';
import { allInDay, colourOf, columnOf, inDay, legendHeads, legendKeyOf } from './dayKit.js';

const FOLDER_BLOCK = '.bar.folder:not(.is-burst)';

const claudeKeyOf = (mark: HTMLElement) => mark.dataset['claudeKey'] ?? '';
const folderNameOf = (block: HTMLElement) => /^Ordner (.+)$/.exec(block.ariaLabel ?? '')?.[1] ?? '';

offerScripts(SHARED_COLOURS_SCRIPTS, {
  readColours(claudeWorkspace) {
    const [git, claude, files] = ['git', 'claude', 'dateien'].map(columnOf);
    if (!git || !claude || !files || !one('#tooltip')) {
      return missing('a workspace column or the shared tooltip is missing');
    }
    // Every focus scrolls its element into view.
    const axis = inDay('.tl-scroll');
    const place = { left: axis?.scrollLeft ?? 0, top: axis?.scrollTop ?? 0 };
    const marks = all('.mark', git);
    const lane = one('.tl-sub.is-files-col[data-level="1"]', files) ?? files;
    const colours = {
      marks: marks.map(readMark),
      contextColours: firstColours(marks, legendKeyOf),
      claudeColours: firstColours(all('.bar.session', claude), legendKeyOf),
      folderColours: firstColours(all(FOLDER_BLOCK, lane), folderNameOf),
      labelInks: [
        ...labelInks('context', allInDay('.bar.context:not(.redacted)')),
        ...labelInks('folder', all(FOLDER_BLOCK, files)),
      ],
      lightLabel: lightLabel(files),
      claudeFilter: filterByWorkspace(git, claudeWorkspace),
    };
    axis?.scrollTo(place);
    return { ok: true, ...colours };
  },
});

function readMark(mark: HTMLElement): GitMark {
  mark.blur();
  mark.focus();
  const fields = new Map(all('dt', openTooltip()).map((term) => [textOf(term), textOf(term.nextElementSibling)]));
  mark.blur();
  return {
    workTree: fields.get('ArtifactUri') ?? '',
    context: fields.get('Kontext') ?? '',
    workspace: fields.get('Agent-Arbeitsbereich') ?? '',
    colour: colourOf(mark),
    key: legendKeyOf(mark),
    claudeKey: claudeKeyOf(mark),
  };
}

function firstColours(elements: HTMLElement[], keyOf: (element: HTMLElement) => string): Record<string, string> {
  const groups = Map.groupBy(elements.filter(keyOf), keyOf);
  return Object.fromEntries([...groups].map(([key, [first]]) => [key, colourOf(first)]));
}

function labelInks(kind: string, blocks: readonly HTMLElement[]): SharedColours['labelInks'] {
  return blocks.flatMap((block) => {
    const label = one('.bar-label', block);
    return label ? { kind, key: legendKeyOf(block), colour: colourOf(block), ...inkOn(block, label) } : [];
  });
}

/** No block of the day has a label, and which colours they get depends on a hash. */
function lightLabel(column: HTMLElement): LabelInk {
  const label = el('span', 'bar-label', 'w1');
  const block = append(el('div', 'bar context'), label);
  block.style.setProperty('--c', 'var(--w1)');
  block.style.visibility = 'hidden';
  column.append(block);
  const colour = getComputedStyle(document.documentElement).getPropertyValue('--w1').trim();
  const seen = { colour, ...inkOn(block, label) };
  block.remove();
  return seen;
}

function inkOn(block: HTMLElement, label: HTMLElement): Omit<LabelInk, 'colour'> {
  return { ink: getComputedStyle(label).color, background: getComputedStyle(block).backgroundColor };
}

function filterByWorkspace(git: HTMLElement, workspace: string): SharedColours['claudeFilter'] {
  const head = legendHeads('claude').find((each) => legendKeyOf(each) === workspace);
  if (!head) return null;
  const isFiltering = () => git.classList.contains('is-filtering');
  head.focus();
  const underFocus = { filtering: isFiltering(), undimmed: all('.mark:not(.is-dimmed)', git).map(claudeKeyOf) };
  head.blur();
  return { ...underFocus, cleared: !isFiltering() && !one('.mark.is-dimmed', git) };
}
