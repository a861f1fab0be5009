import type { DemoDay, UiDemo } from '../shared/bridge/status.js';
import { dayKeyToStartMs, formatDayLong, formatDayMonthDigits, weekdayName } from '../shared/i18n/formatters.js';
import { t } from '../shared/i18n/texts.js';
import { append, el } from './shared/elements.js';
import { attachTooltip } from './shared/tooltip.js';

/** The days that the demo shows; the others only fill the weeks before. */
export function featuredDemoDays(days: readonly DemoDay[]): DemoDay[] {
  return days.filter(({ featured }) => featured !== false);
}

export interface DemoBarActions {
  pickDay(dayKey: string): void;
  /** The user wants the switch there; it moves once the change is confirmed. */
  switchPaired(paired: boolean): void;
}

/** One button for each day of the demo, and the switch between a paired and an unpaired window. */
export class DemoBar {
  readonly element = el('nav', 'demo-bar');
  readonly #buttons = new Map<string, HTMLButtonElement>();
  readonly #paired = el('button', 'demo-paired');

  constructor(
    { days }: Pick<UiDemo, 'days'>,
    private readonly actions: DemoBarActions,
  ) {
    const label = t({ de: 'Demo-Tage', en: 'Demo days' });
    this.element.id = 'demo-bar';
    this.element.ariaLabel = label;
    this.#buildSwitch();
    append(this.element, el('span', 'demo-bar-label', label), this.#buildDays(featuredDemoDays(days)), this.#paired);
  }

  setPaired(paired: boolean): void {
    this.#paired.ariaPressed = String(paired);
  }

  /** Marks the day on screen, however the user got there. */
  setCurrent(dayKey: string): void {
    for (const [key, button] of this.#buttons) {
      const isCurrent = key === dayKey;
      button.classList.toggle('is-current', isCurrent);
      if (isCurrent) button.setAttribute('aria-current', 'date');
      else button.removeAttribute('aria-current');
    }
  }

  #buildDays(days: readonly DemoDay[]): HTMLElement {
    const list = el('div', 'demo-bar-days');
    let week: HTMLElement | null = null;
    let weekMonday: number | null = null;
    for (const day of days) {
      const startMs = dayKeyToStartMs(day.date);
      const monday = startMs === null ? null : mondayMs(startMs);
      if (week === null || monday !== weekMonday) {
        week = el('div', 'demo-bar-week');
        weekMonday = monday;
        list.append(week);
      }
      week.append(this.#buildDay(day, startMs));
    }
    return list;
  }

  #buildDay(day: DemoDay, startMs: number | null): HTMLButtonElement {
    const date =
      startMs === null
        ? day.date
        : `${weekdayName(new Date(startMs).getDay(), 'short')} ${formatDayMonthDigits(startMs)}`;
    const button = el('button', 'demo-day');
    button.type = 'button';
    button.dataset['day'] = day.date;
    append(button, el('span', 'demo-day-title', t(day.title)), el('span', 'demo-day-date', date));
    button.addEventListener('click', () => this.actions.pickDay(day.date));
    attachTooltip(button, () => ({
      title: t(day.title),
      range: formatDayLong(day.date),
      footnotes: [t(day.pitch)],
    }));
    this.#buttons.set(day.date, button);
    return button;
  }

  #buildSwitch(): void {
    const label = t({ de: 'Kalender gekoppelt', en: 'Calendar paired' });
    this.#paired.type = 'button';
    this.setPaired(false);
    append(this.#paired, el('span', 'demo-paired-mark'), el('span', '', label));
    this.#paired.addEventListener('click', () => this.actions.switchPaired(this.#paired.ariaPressed !== 'true'));
    attachTooltip(this.#paired, () => ({
      title: label,
      footnotes: [
        t({
          de: 'Zeigt Novlet wie nach dem Koppeln: kein Hinweis „Aus diesem Tag Zeiten buchen“, der Kalender steht unter „Koppeln“. Wirklich gekoppelt wird nichts.',
          en: 'Shows Novlet as after pairing: no hint "Turn this day into timesheets", the calendar is listed under "Pairing". Nothing is paired for real.',
        }),
      ],
    }));
  }
}

/** The begin of the week, by which the days are grouped. */
function mondayMs(dayStartMs: number): number {
  const day = new Date(dayStartMs);
  return new Date(day.getFullYear(), day.getMonth(), day.getDate() - ((day.getDay() + 6) % 7)).getTime();
}
