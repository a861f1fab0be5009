import { HOUR_MS, MINUTE_MS } from '../../../../shared/base/time.js';
import { hoursAndMinutes } from '../../../../shared/brain/dayClock.js';
import { EARLY_HOUR, type ForgottenItem, LATE_HOUR, SHORT_MS } from '../../../../shared/day/daySummary.js';
import { formatClock, formatDuration } from '../../../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { keyed } from '../../../shared/focusKeys.js';
import { isLiveDay } from '../helpers.js';
import type { OverviewFolds, Sheet } from './sheet.js';

const EARLY = hoursAndMinutes(EARLY_HOUR * HOUR_MS);
const LATE = hoursAndMinutes(LATE_HOUR * HOUR_MS);
const SHORT_MINUTES = SHORT_MS / MINUTE_MS;

const REASONS: Readonly<Record<ForgottenItem['kind'], BilingualText>> = {
  call: { de: 'Kurzer Call', en: 'Short call' },
  short: { de: 'Nur kurz am Tag', en: 'Only briefly' },
  commit: { de: 'Commit nebenbei', en: 'Commit in passing' },
  early: { de: `Vor ${EARLY}`, en: `Before ${EARLY}` },
  late: { de: `Ab ${LATE}`, en: `From ${LATE}` },
};

const NOTHING_TODAY: BilingualText = {
  de: 'Heute nichts, was beim Nachtragen leicht untergeht.',
  en: 'Nothing today that is easily lost when booking later.',
};
const NOTHING_THAT_DAY: BilingualText = {
  de: 'An diesem Tag nichts, was beim Nachtragen leicht untergeht.',
  en: 'Nothing on this day that is easily lost when booking later.',
};

const RULES: readonly BilingualText[] = [
  {
    de: `Calls unter ${SHORT_MINUTES} Minuten, die das Mikrofon erkannt hat.`,
    en: `Calls under ${SHORT_MINUTES} minutes that the microphone noticed.`,
  },
  {
    de: `Arbeitsbereiche mit weniger als ${SHORT_MINUTES} Minuten am ganzen Tag. Hatte einer nie eine Minute für sich allein, steht er ohne Uhrzeit am Ende.`,
    en: `Workspaces with less than ${SHORT_MINUTES} minutes all day. One that never had a minute to itself goes last, without a time.`,
  },
  {
    de: 'Ein Commit in einem anderen Repository als dem, an dem du gerade gearbeitet hast – einmal je Repository.',
    en: 'A commit in another repository than the one you were working on at the time – once per repository.',
  },
  {
    de: `Arbeit vor ${EARLY} oder ab ${LATE} – einmal je Arbeitsbereich.`,
    en: `Work before ${EARLY} or from ${LATE} on – once per workspace.`,
  },
];

/** Something that is easily forgotten when the day is booked, with the signal behind it. */
export function forgottenFlag(item: ForgottenItem, withTime: boolean): HTMLElement {
  const hasTime = withTime && Number.isFinite(item.atMs) && item.kind !== 'early' && item.kind !== 'late';
  const reason = t(REASONS[item.kind]) + (hasTime ? ` · ${formatClock(item.atMs)}` : '');
  return append(el('p', 'simple-flag'), el('strong', '', reason), ' ', forgottenText(item));
}

/** Null for no items. */
export function forgottenFlags(items: readonly ForgottenItem[]): HTMLElement | null {
  return items.length === 0
    ? null
    : append(el('div', 'simple-flags'), ...items.map((item) => forgottenFlag(item, true)));
}

/** @param place where the form marks them */
export function forgottenNote({ summary, folds, view }: Sheet, place: string): HTMLElement {
  const count = summary.forgotten.length;
  const nothing = view.day && isLiveDay(view.day) ? NOTHING_TODAY : NOTHING_THAT_DAY;
  return append(
    el('div', 'simple-forgotten'),
    el('p', '', t(count === 0 ? nothing : countText(count, place))),
    forgottenRules(folds),
  );
}

function forgottenText({ kind, what, detail, ms }: ForgottenItem): string {
  const time = formatDuration(ms);
  switch (kind) {
    case 'call':
      return `${what}, ${time} · ${t({ de: 'Mikrofon', en: 'microphone' })}${detail && ` in ${detail}`}`;
    case 'short':
      return t({ de: `${what}, nur ${time} am ganzen Tag`, en: `${what}, only ${time} all day` });
    case 'commit':
      return t({ de: `${what}: „${detail}“`, en: `${what}: "${detail}"` });
    case 'early':
      return t({ de: `${what}: ${time} vor ${EARLY}`, en: `${what}: ${time} before ${EARLY}` });
    case 'late':
      return t({ de: `${what}: ${time} ab ${LATE}`, en: `${what}: ${time} from ${LATE} on` });
  }
}

function countText(count: number, place: string): BilingualText {
  return count === 1
    ? { de: `1 Sache ist leicht vergessen, ${place}.`, en: `1 thing is easily forgotten, ${place}.` }
    : { de: `${count} Dinge sind leicht vergessen, ${place}.`, en: `${count} things are easily forgotten, ${place}.` };
}

function forgottenRules(folds: OverviewFolds): HTMLElement {
  const source = t({
    de: 'Die Arbeitsbereiche und ihre Zeit sind dieselben wie in den Auswertungen. Geschätzt wird nichts: jede Zeile nennt das Signal, das sie belegt.',
    en: 'The workspaces and their time are the same as in Insights. Nothing is estimated: every line names the signal behind it.',
  });
  const rules = append(
    el('details', 'simple-rules'),
    keyed(el('summary', '', t({ de: 'Wie wird das ermittelt?', en: 'How is this worked out?' })), 'rules'),
    append(el('ul'), ...RULES.map((rule) => el('li', '', t(rule)))),
    el('p', 'hint', source),
  );
  rules.open = folds.rulesOpen;
  rules.addEventListener('toggle', () => {
    folds.rulesOpen = rules.open;
  });
  return rules;
}
