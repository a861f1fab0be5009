import { mondayOf } from '../../../../shared/analytics/aggregate/dayKeys.js';
import {
  dayKeyToStartMs,
  formatDayLong,
  formatDayMonthDigits,
  formatDuration,
  shiftDayKey,
  todayKey,
  weekdayName,
} from '../../../../shared/i18n/formatters.js';
import { nameLocale, t } from '../../../../shared/i18n/texts.js';
import { formatHm } from '../../../shared/agentUsageTexts.js';
import { datePicker } from '../../../shared/dateInput.js';
import { append, el, svgEl } from '../../../shared/elements.js';
import { keyed, keyedButton } from '../../../shared/focusKeys.js';
import { attachHint, attachTooltip, refreshTooltip } from '../../../shared/tooltip.js';
import type { TooltipContent } from '../../../shared/tooltipContent.js';

/** The active time that fills the bar of a day. */
const FULL_DAY_MS = 10 * 3_600_000;
const WEEKDAYS = [0, 1, 2, 3, 4, 5, 6];
/** By the weekday of a date, Sunday first. */
const WEEKDAY_SHORT = WEEKDAYS.map((day) => weekdayName(day, 'short').toLocaleUpperCase(nameLocale()));

/** On a grid of 16 by 16. */
const ICONS = {
  previous: ['M10 3.5 5.5 8l4.5 4.5'],
  next: ['M6 3.5 10.5 8 6 12.5'],
} as const;

/** Picks the day: the week of the shown day, each day with its active time. */
export class WeekStripPart {
  /** By day key, as far as it was asked for or drawn. */
  readonly #activeMs = new Map<string, number>();
  /** The Monday of the week asked for last; null to ask again. */
  #askedWeek: string | null = null;
  /** The fields of the strip drawn last, which a late answer fills. */
  #fields: ReadonlyMap<string, HTMLButtonElement> = new Map();
  readonly #tips = new Map<string, TooltipContent>();
  #shownDay = '';
  /** An arrow key chose the day: the field of the next strip takes the focus. */
  #keepFocus = false;

  constructor(private readonly select: (dayKey: string) => void) {}

  /** Asks for the week again with the next strip. */
  invalidate(): void {
    this.#askedWeek = null;
  }

  /** A strip with the keyboard in it hands the focus on to the next one. */
  beforeRedraw(): void {
    if ([...this.#fields.values()].some((field) => field.matches(':focus-visible'))) this.#keepFocus = true;
  }

  /** @param shownActiveMs the active time of the shown day from its signals; null while they are not loaded */
  build(dayKey: string, shownActiveMs: number | null): HTMLElement {
    const today = todayKey();
    const monday = mondayOf(dayKey);
    this.#shownDay = dayKey;
    if (shownActiveMs !== null) this.#activeMs.set(dayKey, shownActiveMs);

    const days = WEEKDAYS.map((offset) => shiftDayKey(monday, offset));
    this.#fields = new Map(days.map((day) => [day, this.#buildField(day, today)]));
    const strip = append(el('div', 'week-strip'), ...this.#fields.values());
    strip.addEventListener('keydown', (event) => this.#stepDay(event, dayKey));

    const previous = iconButton('previous', 'week-step', t({ de: 'Vorwoche', en: 'Previous week' }));
    previous.addEventListener('click', () => this.select(shiftDayKey(dayKey, -7)));
    const next = iconButton('next', 'week-step', t({ de: 'Folgewoche', en: 'Next week' }));
    next.disabled = monday === mondayOf(today);
    next.addEventListener('click', () => {
      const [earlier = today] = [shiftDayKey(dayKey, 7), today].sort();
      this.select(earlier);
    });
    const toToday = keyedButton('btn week-today', t({ de: 'Heute', en: 'Today' }), 'today', () => this.select(today));
    toToday.disabled = dayKey === today;

    if (monday !== this.#askedWeek) void this.#ask(monday, today);
    if (this.#keepFocus) {
      this.#keepFocus = false;
      // Only an element in the document takes the focus.
      queueMicrotask(() => this.#fields.get(dayKey)?.focus());
    }
    const nav = el('div', 'week-nav');
    nav.role = 'group';
    nav.ariaLabel = t({ de: 'Tag wählen', en: 'Choose a day' });
    return append(nav, previous, strip, next, this.#buildCalendar(dayKey, today), toToday);
  }

  #buildField(day: string, today: string): HTMLButtonElement {
    const field = el('button', day === today ? 'week-day is-today' : 'week-day');
    field.type = 'button';
    field.dataset['dayKey'] = day;
    field.ariaPressed = String(day === this.#shownDay);
    field.tabIndex = day === this.#shownDay ? 0 : -1;
    field.disabled = day > today;
    field.addEventListener('click', () => {
      if (day !== this.#shownDay) this.select(day);
    });
    const startMs = dayKeyToStartMs(day) ?? 0;
    const name = el('span', 'week-day-name', WEEKDAY_SHORT[new Date(startMs).getDay()]);
    if (day === today) {
      const dot = el('span', 'week-day-dot');
      dot.ariaHidden = 'true';
      name.append(dot);
    }
    append(field, name, el('span', 'week-day-date', formatDayMonthDigits(startMs)), el('span', 'week-day-active'));
    attachTooltip(field, () => this.#tips.get(day) ?? { title: formatDayLong(day) });
    this.#fill(day, field, today);
    return field;
  }

  #buildCalendar(dayKey: string, today: string): HTMLElement {
    const { element, button, native } = datePicker((picked) => {
      if (picked <= todayKey()) this.select(picked);
    });
    native.value = dayKey;
    native.max = today;
    native.classList.add('week-picker-input');
    keyed(button, 'calendar').classList.add('week-calendar');
    element.classList.add('week-calendar-wrap');
    return element;
  }

  #stepDay(event: KeyboardEvent, dayKey: string): void {
    const step = event.key === 'ArrowLeft' ? -1 : event.key === 'ArrowRight' ? 1 : 0;
    if (step === 0) return;
    event.preventDefault();
    const day = shiftDayKey(dayKey, step);
    if (day > todayKey()) return;
    this.#keepFocus = true;
    this.select(day);
  }

  async #ask(monday: string, today: string): Promise<void> {
    this.#askedWeek = monday;
    const days = WEEKDAYS.map((offset) => shiftDayKey(monday, offset)).filter((day) => day <= today);
    if (days.length === 0) return;
    try {
      for (const { dayKey, activeMs } of await tracker.getActiveDays(days)) {
        // The figure of the shown day comes from its own signals and is the newer one.
        if (dayKey !== this.#shownDay) this.#activeMs.set(dayKey, activeMs);
      }
    } catch {
      // The fields keep their dash, and the next strip asks again.
      this.#askedWeek = null;
      return;
    }
    const now = todayKey();
    for (const [day, field] of this.#fields) this.#fill(day, field, now);
  }

  #fill(day: string, field: HTMLButtonElement, today: string): void {
    const isFuture = day > today;
    const activeMs = isFuture ? undefined : this.#activeMs.get(day);
    const active = activeMs === undefined ? [] : [formatDuration(activeMs)];
    const footnotes = [
      ...(day === today ? [t({ de: 'heute, wird alle 30 s aktualisiert', en: 'today, updated every 30 s' })] : []),
      ...(isFuture ? [t({ de: 'liegt in der Zukunft', en: 'in the future' })] : []),
    ];
    const title = formatDayLong(day);
    const label = t({ de: 'aktiv', en: 'active' });
    this.#tips.set(day, { title, fields: active.map((time) => [label, time] as const), footnotes });

    const figure = field.querySelector('.week-day-active');
    if (figure) figure.textContent = isFuture ? '' : formatHm(activeMs);
    field.style.setProperty('--week-share', String(Math.min(1, (activeMs ?? 0) / FULL_DAY_MS)));
    field.ariaLabel = [title, ...active.map((time) => `${label} ${time}`), ...footnotes].join(', ');
    refreshTooltip(field);
  }
}

function iconButton(icon: keyof typeof ICONS, className: string, label: string): HTMLButtonElement {
  const button = keyed(el('button', `btn btn-icon-only ${className}`), icon);
  button.type = 'button';
  button.ariaLabel = label;
  attachHint(button, label);
  const svg = svgEl('svg', { viewBox: '0 0 16 16', 'aria-hidden': 'true', focusable: 'false' });
  svg.append(...ICONS[icon].map((d) => svgEl('path', { d })));
  button.append(svg);
  return button;
}
