import type { UiProcessName } from '../../../../shared/bridge/trackerApi.js';
import { formatDuration } from '../../../../shared/i18n/formatters.js';
import { t, tf } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { keyedButton } from '../../../shared/focusKeys.js';
import { attachHint } from '../../../shared/tooltip.js';
import { subSection } from '../card.js';
import type { Counts, SettingsFrame } from '../frame.js';
import { buildRule, ruleValueKey } from './exclusionRule.js';

const MAX_CHIPS = 40;

const HOW_RULES_WORK = {
  de: 'Greifen, bevor etwas gespeichert wird; die erste passende Regel gilt. „Nur Zeit, ohne Titel“ behält die Zeit und verwirft Titel und Dateiname, „Nicht aufzeichnen“ lässt auch die Zeit weg.',
  en: 'Apply before anything is stored; the first matching rule wins. “Time only, without title” keeps the time and drops title and file name, “Do not record” leaves out the time as well.',
};
const HOW_CHIPS_WORK = {
  de: 'Ein Klick legt für die Anwendung eine Regel „Nur Zeit, ohne Titel“ an. Danach speichern.',
  en: 'A click creates a rule “Time only, without title” for the application. Then save.',
};
const NO_WINDOW_YET = {
  de: 'Heute wurde noch kein Fenster aufgezeichnet.',
  en: 'No window has been recorded today yet.',
};
const CHIP_NAME = {
  de: (name: string, duration: string) => `${name} ausschließen, heute ${duration}`,
  en: (name: string, duration: string) => `Exclude ${name}, today ${duration}`,
};

/** The rules for windows that are not recorded as they are, and today's applications to make one with a click. */
export function buildExclusions(frame: SettingsFrame, counts: Counts): HTMLElement {
  const rules = frame.config.windows.exclusions;
  const { processNames } = frame.environment;
  const hasApplications = processNames.length > 0;
  counts['exclusions'] = rules.length;
  if (hasApplications) counts['processNames'] = processNames.length;

  const add = keyedButton('btn', t({ de: 'Regel hinzufügen', en: 'Add rule' }), 'add-rule', () => {
    rules.push({ match: { name: '' }, mode: 'redact', label: '' });
    frame.render(ruleValueKey(rules.length - 1));
  });
  return subSection(
    t({ de: 'Ausnahmen', en: 'Exclusions' }),
    el('p', 'hint', t(HOW_RULES_WORK)),
    rules.length > 0 && append(el('div', 'rules'), ...rules.map((rule, index) => buildRule(frame, rule, index))),
    append(el('div', 'actions'), add),
    el('h4', '', t({ de: 'Heute gesehene Anwendungen', en: 'Applications seen today' })),
    hasApplications ? el('p', 'hint', t(HOW_CHIPS_WORK)) : el('p', 'empty', t(NO_WINDOW_YET)),
    hasApplications &&
      append(el('div', 'chips'), ...processNames.slice(0, MAX_CHIPS).map((each) => buildChip(frame, each))),
  );
}

function buildChip(frame: SettingsFrame, { name, totalMs }: UiProcessName): HTMLElement {
  const chip = keyedButton('chip', '', `chip-${name}`, () => {
    const rules = frame.config.windows.exclusions;
    if (!rules.some(({ match }) => match.name?.toLowerCase() === name.toLowerCase())) {
      const label = `${t({ de: 'aus dem heutigen Tag', en: 'from today' })}: ${name}`;
      rules.push({ match: { name }, mode: 'redact', label });
    }
    frame.render();
  });
  const duration = formatDuration(totalMs);
  chip.ariaLabel = tf(CHIP_NAME, name, duration);
  attachHint(chip, `${name}: ${t({ de: 'nur Zeit, ohne Titel', en: 'time only, without title' })}`);
  return append(chip, el('span', '', name), el('b', '', duration));
}
