import type { UiDay } from '../../../../shared/bridge/day.js';
import { formatClock, formatDuration } from '../../../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import { dayTotals } from '../../../shared/dayTotals.js';
import { append, el } from '../../../shared/elements.js';
import { keyed } from '../../../shared/focusKeys.js';
import { recordingState } from '../../../shared/recordingGaps.js';
import { attachHint } from '../../../shared/tooltip.js';
import { byType } from '../helpers.js';

interface Total {
  /** The same in both languages: the sweep through the window reads it. */
  readonly key: 'aktiv' | 'Tag' | 'Pausen' | 'Aufzeichnung';
  readonly label: string;
  readonly value: string;
  readonly hint: string;
  readonly hasGaps?: boolean;
}

/** The totals in the head of the day. A figure that changed since the last draw of the same day lights up once. */
export class TotalsRow {
  #shown: { readonly dayKey: string; readonly values: ReadonlyMap<string, string> } | null = null;

  /** `activeMs` is the day's figure in the week strip too. */
  build(day: UiDay): { readonly element: HTMLElement; readonly activeMs: number } {
    const { activeMs, totals } = totalsOf(day);
    const previous = this.#shown?.dayKey === day.dayKey ? this.#shown.values : new Map<string, string>();
    this.#shown = { dayKey: day.dayKey, values: new Map(totals.map(({ key, value }) => [key, value])) };
    const buttons = totals.map((total) =>
      totalButton(total, previous.has(total.key) && previous.get(total.key) !== total.value),
    );
    return { element: append(el('div', 'day-totals'), ...buttons), activeMs };
  }
}

/** A button, so that the keyboard stops on it and opens its hint. Pressing it does nothing. */
function totalButton({ key, label, value, hint, hasGaps }: Total, isChanged: boolean): HTMLButtonElement {
  const button = keyed(el('button', hasGaps ? 'day-total has-gaps' : 'day-total'), `total-${key}`);
  button.type = 'button';
  button.dataset['total'] = key;
  button.ariaLabel = `${label}: ${value}`;
  attachHint(button, hint);
  return append(
    button,
    el('span', 'day-total-label', label),
    el('b', isChanged ? 'day-total-value is-changed' : 'day-total-value', value),
  );
}

function totalsOf(day: UiDay): { readonly activeMs: number; readonly totals: readonly Total[] } {
  const { activeMs, day: span } = dayTotals(day);
  const recording = recordingState(byType(day.signals, 'tracker.paused'), byType(day.signals, 'tracker.error'), day);
  const totals: Total[] = [
    {
      key: 'aktiv',
      label: t({ de: 'aktiv', en: 'active' }),
      value: formatDuration(activeMs),
      hint: t({ de: 'Zeit mit Eingaben an diesem Rechner', en: 'Time with input at this computer' }),
    },
  ];
  if (span) {
    const { firstMs, lastMs, lockedMs, restMs } = span;
    const whole = formatDuration(lastMs - firstMs);
    const part = (name: BilingualText, ms: number) => (ms > 0 ? [`${t(name)} ${formatDuration(ms)}`] : []);
    const parts = [
      ...part({ de: 'aktiv', en: 'active' }, activeMs),
      ...part({ de: 'gesperrt', en: 'locked' }, lockedMs),
      ...part({ de: 'weder aktiv noch gesperrt', en: 'neither active nor locked' }, restMs),
    ].join(', ');
    totals.push(
      {
        key: 'Tag',
        label: t({ de: 'Tag', en: 'Day' }),
        value: `${formatClock(firstMs)}–${formatClock(lastMs)}`,
        hint: t({
          de: `Von der ersten bis zur letzten Aktivität an diesem Rechner: ${whole}. Davon ${parts}.`,
          en: `From the first to the last activity at this computer: ${whole}. Of that ${parts}.`,
        }),
      },
      {
        key: 'Pausen',
        label: t({ de: 'Pausen', en: 'Breaks' }),
        value: formatDuration(lockedMs),
        hint: t({
          de: 'Bildschirm gesperrt zwischen der ersten und der letzten Aktivität',
          en: 'Screen locked between the first and the last activity',
        }),
      },
    );
  }
  totals.push({
    key: 'Aufzeichnung',
    label: t({ de: 'Aufzeichnung', en: 'Recording' }),
    value: recording.value,
    hint: recording.hint,
    hasGaps: recording.gaps.length > 0,
  });
  return { activeMs, totals };
}
