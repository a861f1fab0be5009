import { PANEL_ROW_LIMIT } from '../../../../../shared/day/rowLimit.js';
import { formatDuration } from '../../../../../shared/i18n/formatters.js';
import { t } from '../../../../../shared/i18n/texts.js';
import { append, el, markedEl } from '../../../../shared/elements.js';
import { summaryLine } from '../../../../shared/panelBand.js';
import { buildWindowTitleSummary, MAX_WINDOW_TITLES } from '../../../../shared/windowSummary.js';
import { readRowLimit, writeRowLimit } from '../../storedChoices.js';
import { fact, facts, total } from '../boxPieces.js';
import { RowLimit, type RowLimitTexts } from '../panelLimit.js';
import { type EmptyTexts, emptySection, type PanelDraw, type PanelSection } from '../section.js';
import { appendWindowList, appKey, appName, type TitleList, titleRow, windowsOf } from './windowRows.js';

const ROW_TEXTS: RowLimitTexts = {
  part: {
    de: (shown, all) => `${shown} von ${all} Fenstertiteln`,
    en: (shown, all) => `${shown} of ${all} window titles`,
  },
  all: { de: (all) => `Alle ${all} Fenstertitel`, en: (all) => `All ${all} window titles` },
  stepped: { de: 'Fenstertitel', en: 'window title' },
};

const EMPTY: EmptyTexts = {
  search: { de: 'Kein Fenstertitel passt zur Suche.', en: 'No window title matches the search.' },
  selection: { de: 'Kein Fenstertitel in der Auswahl.', en: 'No window title in the selection.' },
  day: 'windowTitles',
};

/** The window titles that were in front, the longest first. */
export class TitlesBox implements PanelSection {
  readonly #limit = new RowLimit(ROW_TEXTS, PANEL_ROW_LIMIT, readRowLimit('titles', PANEL_ROW_LIMIT), (limit) =>
    writeRowLimit('titles', limit),
  );

  build(draw: PanelDraw): HTMLElement {
    const cap = draw.isSearching ? Number.POSITIVE_INFINITY : MAX_WINDOW_TITLES;
    const { rows, more, totalMs, apps } = buildWindowTitleSummary(windowsOf(draw), cap);
    draw.counters['windowTitleRows'] = rows.length;
    const band = draw.folds.section({
      id: 'fenstertitel',
      name: 'titlesbox',
      title: t({ de: 'Fenstertitel', en: 'Window titles' }),
      tooltip: t({
        de: 'Die Fenstertitel, die im Vordergrund waren, die längsten zuerst',
        en: 'The window titles that were in the foreground, the longest first',
      }),
      figure: formatDuration(totalMs),
      summary: summaryLine(rows.map(({ title, ms }) => `${title} ${formatDuration(ms)}`)),
      hits: rows.length > 0,
    });
    const [longest] = rows;
    if (!longest) {
      band.body.append(emptySection(draw, EMPTY));
      return band.section;
    }

    band.body.append(
      total(formatDuration(totalMs), { de: 'im Vordergrund, mit Titel', en: 'in the foreground, with a title' }),
      titleFacts(rows.length + more, apps.length),
      append(el('div', 'window-legend'), ...apps.map((app) => legendEntry(draw, app))),
    );
    const list: TitleList = {
      className: 'window-title-row',
      idPrefix: 'title:',
      totalMs,
      longestMs: longest.ms,
      namesApp: true,
      shareText: (percent) =>
        t({ de: `${percent} der Zeit mit Fenstertitel`, en: `${percent} of the time with a window title` }),
    };
    appendWindowList(draw, band, {
      className: 'window-rows',
      items: rows,
      limit: this.#limit,
      buildRow: (row) => titleRow(draw, row, list),
      ownsBand: ({ title }, id) => id === `${list.idPrefix}${title}`,
    });
    return band.section;
  }
}

function titleFacts(titles: number, apps: number): HTMLElement {
  return facts(
    fact({ de: (v) => `${v} Titel`, en: (v, n) => `${v} ${n === 1 ? 'title' : 'titles'}` }, titles),
    fact(
      {
        de: (v, n) => `in ${v} ${n === 1 ? 'Anwendung' : 'Anwendungen'}`,
        en: (v, n) => `in ${v} ${n === 1 ? 'application' : 'applications'}`,
      },
      apps,
    ),
  );
}

function legendEntry(draw: PanelDraw, app: string): HTMLElement {
  const label = markedEl('span', '', appName(app), draw.view.searchTerms);
  return append(el('span', 'window-legend-entry'), appKey(draw, app), label);
}
