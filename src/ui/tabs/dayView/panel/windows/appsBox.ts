import { matchesQuery } from '../../../../../shared/day/panelSearch.js';
import { PANEL_ROW_LIMIT } from '../../../../../shared/day/rowLimit.js';
import { formatCount, formatCounted, formatDuration, formatPercent } from '../../../../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../../../../shared/i18n/texts.js';
import { append, el, markedEl } from '../../../../shared/elements.js';
import { summaryLine } from '../../../../shared/panelBand.js';
import { attachTooltip } from '../../../../shared/tooltip.js';
import { type AppRow, type AppSummary, buildAppSummary, MAX_APP_TITLES } from '../../../../shared/windowSummary.js';
import { panelClickNote } from '../../clickNotes.js';
import type { TooltipField } from '../../helpers.js';
import { readRowLimit, writeRowLimit } from '../../storedChoices.js';
import type { LegendFilter } from '../../viewState.js';
import { boxRow, fact, facts, fromToFact, rowFold, SHARE_LABEL, shareOf, splitPart, total } from '../boxPieces.js';
import { wireHighlight, wireLegendRow } from '../panelHighlight.js';
import { RowLimit, type RowLimitTexts } from '../panelLimit.js';
import { type EmptyTexts, emptySection, type PanelDraw, type PanelSection } from '../section.js';
import { appendWindowList, appKey, appName, paintApp, type TitleList, titleRow, windowsOf } from './windowRows.js';

const IN_FRONT: BilingualText = { de: 'im Vordergrund', en: 'in the foreground' };

const ROW_TEXTS: RowLimitTexts = {
  part: {
    de: (shown, all) => `${shown} von ${all} Anwendungen`,
    en: (shown, all) => `${shown} of ${all} applications`,
  },
  all: { de: (all) => `Alle ${all} Anwendungen`, en: (all) => `All ${all} applications` },
  stepped: { de: 'Anwendung', en: 'application' },
};

const EMPTY: EmptyTexts = {
  search: { de: 'Keine Anwendung passt zur Suche.', en: 'No application matches the search.' },
  selection: { de: 'Keine Anwendung in der Auswahl.', en: 'No application in the selection.' },
  day: 'windows',
};

/** The applications that were in front, each with its titles under it. */
export class AppsBox implements PanelSection {
  readonly #limit = new RowLimit(ROW_TEXTS, PANEL_ROW_LIMIT, readRowLimit('apps', PANEL_ROW_LIMIT), (limit) =>
    writeRowLimit('apps', limit),
  );
  /** The keys of those whose titles the user opened. */
  readonly #open = new Set<string>();

  build(draw: PanelDraw): HTMLElement {
    const summary = buildAppSummary(windowsOf(draw), draw.isSearching ? Number.POSITIVE_INFINITY : MAX_APP_TITLES);
    const { rows, totalMs } = summary;
    draw.counters['appRows'] = rows.length;
    const band = draw.folds.section({
      id: 'anwendungen',
      name: 'appsbox',
      title: t({ de: 'Anwendungen', en: 'Applications' }),
      tooltip: t({
        de: 'Die Anwendungen, die im Vordergrund waren, die längsten zuerst',
        en: 'The applications that were in the foreground, the longest first',
      }),
      figure: formatDuration(totalMs),
      summary: summaryLine(rows.map((app) => `${labelOf(app)} ${formatDuration(app.ms)}`)),
      hits: rows.length > 0,
    });
    if (rows.length === 0) {
      band.body.append(emptySection(draw, EMPTY));
      return band.section;
    }

    band.body.append(
      total(formatDuration(totalMs), IN_FRONT),
      appFacts(summary),
      append(el('div', 'window-split'), ...rows.map((app) => appPart(draw, app, totalMs))),
    );
    appendWindowList(draw, band, {
      className: 'window-rows app-list',
      items: rows,
      limit: this.#limit,
      buildRow: (app) => this.#buildEntry(draw, app, totalMs),
      ownsBand: (app, id) => id === bandId(app) || id.startsWith(titlePrefix(app)),
    });
    return band.section;
  }

  #buildEntry(draw: PanelDraw, app: AppRow, totalMs: number): HTMLElement {
    const entry = el('div', 'app-entry');
    if (app.titles.length === 0) return append(entry, appRow(draw, app, totalMs, el('span', 'row-fold-space')));

    const { view } = draw;
    const isFoundByTitle = draw.isSearching && !matchesQuery(view.searchTerms, labelOf(app));
    const isOpen = isFoundByTitle || this.#open.has(app.key);
    const titles = paintApp(draw, el('div', 'app-titles'), app.key);
    titles.hidden = !isOpen;
    // Only a search lists titles by the thousand. A hidden one may still be the source of the band.
    const ownsBand = view.highlight?.id.startsWith(titlePrefix(app));
    if (isOpen || ownsBand || !draw.isSearching) fillTitles(draw, titles, app);
    const fold = rowFold({
      className: 'app-fold',
      label: { de: 'Fenstertitel ein-/ausblenden', en: 'Show or hide the window titles' },
      focusKey: `app-fold:${app.key}`,
      isOpen,
      onToggle: (open) => {
        if (open) this.#open.add(app.key);
        else this.#open.delete(app.key);
        if (!titles.hasChildNodes()) fillTitles(draw, titles, app);
        titles.hidden = !open;
      },
    });
    return append(entry, appRow(draw, app, totalMs, fold), titles);
  }
}

function appFacts({ rows, switches, firstMs, lastMs }: AppSummary): HTMLElement {
  return facts(
    fact(
      {
        de: (v, n) => `${v} ${n === 1 ? 'Anwendung' : 'Anwendungen'}`,
        en: (v, n) => `${v} ${n === 1 ? 'application' : 'applications'}`,
      },
      rows.length,
    ),
    fact({ de: (v) => `Wechsel ${v}`, en: (v, n) => `${v} ${n === 1 ? 'switch' : 'switches'}` }, switches),
    firstMs !== null && lastMs !== null && fromToFact(firstMs, lastMs),
  );
}

function appPart(draw: PanelDraw, app: AppRow, totalMs: number): HTMLElement {
  const share = shareOf(app.ms, totalMs);
  const part = splitPart(app.ms, share);
  if (app.redacted) part.classList.add('is-redacted');
  else paintApp(draw, part, app.key);
  attachTooltip(part, () => ({
    title: labelOf(app),
    fields: [
      [t(IN_FRONT), formatDuration(app.ms)],
      [t(SHARE_LABEL), formatPercent(share)],
    ],
    ...panelClickNote(app.spans),
  }));
  wireHighlight(draw.view, part, bandId(app), app.spans, { filter: filterOf(app), focusable: false });
  return part;
}

function appRow(draw: PanelDraw, app: AppRow, totalMs: number, fold: HTMLElement): HTMLElement {
  const { view } = draw;
  const percent = formatPercent(shareOf(app.ms, totalMs));
  const titles = app.titles.length + app.moreTitles;
  const counted = `${formatCount(titles)} ${t({ de: 'Titel', en: titles === 1 ? 'title' : 'titles' })}`;
  const key = app.redacted ? el('span', 'swatch is-redacted window-key') : appKey(draw, app.key);
  const label = markedEl('span', 'window-row-label', labelOf(app), view.searchTerms);
  label.classList.toggle('is-redacted', app.redacted);
  const meta = titles > 0 ? `${counted} · ${percent}` : percent;
  const row = boxRow('app-row', [fold, key, label], meta, formatDuration(app.ms));
  row.dataset['legendKey'] = app.key;
  attachTooltip(row, () => {
    const fields: TooltipField[] = [
      [t(IN_FRONT), formatDuration(app.ms)],
      [t(SHARE_LABEL), t({ de: `${percent} der Vordergrundzeit`, en: `${percent} of the foreground time` })],
    ];
    if (titles > 0) fields.push([t({ de: 'Fenstertitel', en: 'Window titles' }), formatCount(titles)]);
    return { title: labelOf(app), fields, ...panelClickNote(app.spans) };
  });
  const filter = filterOf(app);
  wireHighlight(view, row, bandId(app), app.spans, { filter });
  if (filter) wireLegendRow(view, row, filter);
  return row;
}

function fillTitles(draw: PanelDraw, container: HTMLElement, app: AppRow): void {
  const list: TitleList = {
    className: 'app-title-row',
    idPrefix: titlePrefix(app),
    totalMs: app.ms,
    longestMs: app.titles[0]?.ms ?? 0,
    namesApp: false,
    shareText: (percent) => t({ de: `${percent} von ${labelOf(app)}`, en: `${percent} of ${labelOf(app)}` }),
  };
  for (const title of app.titles) container.append(titleRow(draw, title, list));
  if (app.moreTitles === 0) return;
  const more = t({
    de: formatCounted(app.moreTitles, 'weiterer Fenstertitel', 'weitere Fenstertitel'),
    en: formatCounted(app.moreTitles, 'more window title', 'more window titles'),
  });
  container.append(el('p', 'hint', `+ ${more}`));
}

function labelOf({ app, redacted }: AppRow): string {
  return redacted ? t({ de: 'ausgeblendet', en: 'hidden' }) : appName(app);
}

/** Blanked windows are no entry of the legend. */
function filterOf({ key, redacted }: AppRow): LegendFilter | undefined {
  return redacted ? undefined : { lane: 'fenster', key };
}

function bandId({ key }: AppRow): string {
  return `app:${key}`;
}

function titlePrefix({ key }: AppRow): string {
  return `app-title:${key}|`;
}
