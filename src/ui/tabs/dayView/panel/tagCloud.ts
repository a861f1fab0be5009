import { buildDayKeywords, type DayKeyword } from '../../../../shared/attribution/dayKeywords.js';
import { MINUTE_MS } from '../../../../shared/base/time.js';
import {
  CLOUD_TIMED_WORDS,
  cloudInkTier,
  filterSliceKeywords,
  KEYWORD_LIMIT_SPEC,
  limitKeywords,
} from '../../../../shared/day/keywordCloud.js';
import { matchesQuery } from '../../../../shared/day/panelSearch.js';
import { mergeRanges } from '../../../../shared/day/rangeSelection.js';
import { formatCount, formatDuration } from '../../../../shared/i18n/formatters.js';
import { t } from '../../../../shared/i18n/texts.js';
import { el, markedEl } from '../../../shared/elements.js';
import { focusByKey, focusedKey } from '../../../shared/focusKeys.js';
import { summaryLine } from '../../../shared/panelBand.js';
import { attachTooltip } from '../../../shared/tooltip.js';
import { panelClickNote } from '../clickNotes.js';
import { sourceWord } from '../helpers.js';
import { readKeywordLimit, writeKeywordLimit } from '../storedChoices.js';
import { KEYWORD_HIGHLIGHT_PREFIX } from '../viewState.js';
import { DURATION_LABEL } from './boxPieces.js';
import { wireHighlight } from './panelHighlight.js';
import { RowLimit, type RowLimitTexts } from './panelLimit.js';
import { type EmptyTexts, emptySection, type PanelDraw, type PanelSection } from './section.js';

const SUMMARY_WORDS = 5;

const KEYWORD_TEXTS: RowLimitTexts = {
  part: {
    de: (shown, total) => `${shown} von ${total} Schlagwörtern`,
    en: (shown, total) => `${shown} of ${total} keywords`,
  },
  all: { de: (total) => `Alle ${total} Schlagwörter`, en: (total) => `All ${total} keywords` },
  stepped: { de: 'Schlagwörter', en: 'keywords' },
};

const EMPTY: EmptyTexts = {
  search: { de: 'Kein Schlagwort passt zur Suche.', en: 'No keyword matches the search.' },
  selection: {
    de: 'Keine Schlagwörter in den Scheiben der Auswahl.',
    en: 'No keywords in the slices of the selection.',
  },
  day: { de: 'Keine Schlagwörter in den Signalen dieses Tages.', en: 'No keywords in the signals of this day.' },
};

/** A word with its place in the whole cloud: hiding others never changes how it looks. */
type RankedKeyword = DayKeyword & { readonly rank: number };

/** The keywords, the heaviest first. Those of a selection are weighed from its slices alone. */
export class TagCloud implements PanelSection {
  readonly #limit = new RowLimit(KEYWORD_TEXTS, KEYWORD_LIMIT_SPEC, readKeywordLimit(), writeKeywordLimit);

  build(draw: PanelDraw): HTMLElement {
    const { view, model, counters } = draw;
    model.keywords = buildDayKeywords(filterSliceKeywords(model.sliceKeywords, view.selection));
    const words = model.keywords
      .map((keyword, rank) => ({ ...keyword, rank }))
      .filter(({ display, word }) => matchesQuery(view.searchTerms, display, word));
    const band = draw.folds.section({
      id: 'schlagwoerter',
      name: 'tagcloud',
      tag: 'div',
      title: t({ de: 'Schlagwörter', en: 'Keywords' }),
      tooltip: draw.hasSelection
        ? t({
            de: 'Alle Schlagwörter der Fünf-Minuten-Scheiben in der Auswahl, aus diesen Scheiben neu gewichtet',
            en: 'All keywords of the five-minute slices in the selection, weighted again from those slices',
          })
        : t({ de: 'Alle Schlagwörter dieses Tages', en: 'All keywords of this day' }),
      figure: formatCount(words.length),
      summary: summaryLine(
        words.map(({ display }) => display),
        SUMMARY_WORDS,
      ),
      hits: words.length > 0,
    });

    const items = el('div', 'tagcloud-items');
    band.body.append(items);
    if (words.length === 0) {
      band.body.append(emptySection(draw, EMPTY));
    } else {
      this.#limit.wire(band, words.length, (limit) => {
        const focusKey = focusedKey(items);
        const shown = limitKeywords(words, limit, view.highlightedKeyword());
        items.replaceChildren(...shown.map((word) => wordChip(draw, word)));
        focusByKey(items, focusKey);
      });
    }
    counters['wolkeWoerter'] = items.childElementCount;
    return band.section;
  }
}

function wordChip({ view, model }: PanelDraw, keyword: RankedKeyword): HTMLElement {
  const { word, display, rank, minutes, sliceKeys, sources } = keyword;
  const chip = markedEl('button', `kw kw-${cloudInkTier(rank, model.keywords.length)}`, display, view.searchTerms);
  const time = formatDuration(minutes * MINUTE_MS);
  chip.type = 'button';
  chip.dataset['keyword'] = word;
  if (rank < CLOUD_TIMED_WORDS) chip.dataset['time'] = time;
  const ranges = mergeRanges(sliceKeys.map((beginMs) => ({ beginMs, endMs: beginMs + model.sliceMs })));
  attachTooltip(chip, () => ({
    title: display,
    fields: [
      [t(DURATION_LABEL), time],
      [t({ de: 'Scheiben', en: 'Slices' }), formatCount(sliceKeys.length)],
      [t({ de: 'gefunden in', en: 'found in' }), sources.map(sourceWord).join(', ')],
    ],
    ...panelClickNote(ranges),
  }));
  wireHighlight(view, chip, `${KEYWORD_HIGHLIGHT_PREFIX}${word}`, ranges);
  return chip;
}
