import { collectorLabel, collectorStateExplanation, collectorStateLabel } from '../../../shared/i18n/formatters.js';
import { t } from '../../../shared/i18n/texts.js';
import { sameJson } from '../../../shared/model/sameJson.js';
import type { CollectorStatus } from '../../../shared/model/trackerStatus.js';
import { append, el } from '../../shared/elements.js';

const TONES: Readonly<Record<CollectorStatus['status'], string>> = {
  ok: 'state-ok',
  error: 'state-error',
  untested: 'state-warn',
  unsupported: 'state-warn',
  disabled: 'state-muted',
};

const COLUMNS = [
  { de: 'Quelle', en: 'Source' },
  { de: 'Zustand', en: 'State' },
  { de: 'Details', en: 'Details' },
];

/** The state of every source, with a sentence for each that is not simply running. */
export class SourcesCard {
  /** Then nobody has switched off what is off. */
  isDemo = false;
  readonly #rows = el('tbody');
  readonly element = append(
    el('section', 'card'),
    el('h2', '', t({ de: 'Status je Quelle', en: 'Status per source' })),
    append(
      el('table', 'source-table'),
      append(el('thead'), append(el('tr'), ...COLUMNS.map((column) => el('th', '', t(column))))),
      this.#rows,
    ),
  );
  #shown: readonly CollectorStatus[] = [];

  get count(): number {
    return this.#shown.length;
  }

  /** A row without news stays as it is: somebody may be copying its details. */
  show(collectors: readonly CollectorStatus[], platform: string): void {
    const rows = [...this.#rows.rows];
    collectors.forEach((collector, index) => {
      const row = rows[index];
      if (row === undefined) this.#rows.append(this.#buildRow(collector, platform));
      else if (!sameJson(collector, this.#shown[index])) row.replaceWith(this.#buildRow(collector, platform));
    });
    for (const row of rows.slice(collectors.length)) row.remove();
    this.#shown = collectors;
  }

  #buildRow({ id, status, detail }: CollectorStatus, platform: string): HTMLElement {
    const explanation = this.isDemo && status === 'disabled' ? '' : collectorStateExplanation(status, platform, id);
    return append(
      el('tr'),
      el('td', '', collectorLabel(id)),
      el('td', TONES[status], collectorStateLabel(status)),
      append(
        el('td'),
        Boolean(detail) && el('p', 'source-detail is-selectable', detail),
        explanation !== '' && el('p', 'hint', explanation),
      ),
    );
  }
}
