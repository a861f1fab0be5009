import type { ExclusionRule } from '../../../../shared/config/exclusions.js';
import { type BilingualText, t, tf } from '../../../../shared/i18n/texts.js';
import { append, el, textInput } from '../../../shared/elements.js';
import { keyed } from '../../../shared/focusKeys.js';
import { errorLine } from '../fieldIssues.js';
import { choiceSelect, choicesOf, removeButton } from '../fields.js';
import type { SettingsFrame } from '../frame.js';

type MatchKind = keyof ExclusionRule['match'];

const RULES_PATH = 'windows.exclusions';

/** In the order that decides which condition of a rule its row edits. */
const MATCH_KINDS = choicesOf<MatchKind>({
  name: { de: 'Programm', en: 'Program' },
  pathGlob: { de: 'Programmpfad (Muster)', en: 'Program path (pattern)' },
  titleRegex: { de: 'Fenstertitel (Muster)', en: 'Window title (pattern)' },
  bundleId: { de: 'Bundle-ID (macOS)', en: 'Bundle ID (macOS)' },
});

const PLACEHOLDERS: Readonly<Record<MatchKind, string>> = {
  name: 'KeePassXC',
  pathGlob: 'C:\\Program Files\\**',
  titleRegex: t({ de: 'InPrivate|Inkognito', en: 'InPrivate|Incognito' }),
  bundleId: 'org.keepassxc.keepassxc',
};

const MODES = choicesOf<ExclusionRule['mode']>({
  redact: { de: 'Nur Zeit, ohne Titel', en: 'Time only, without title' },
  drop: { de: 'Nicht aufzeichnen', en: 'Do not record' },
});

/** The labels of the default rules are stored in English. */
const DEFAULT_RULE_LABELS: readonly (readonly [stored: RegExp, german: string])[] = [
  [/^Password manager \((.+)\)$/, 'Passwort-Manager ($1)'],
  [/^Private browsing window$/, 'Privates Browserfenster'],
  [/^Tracker window \(this program\)$/, 'Fenster von Novlet (dieses Programm)'],
];

const CONDITION = {
  de: (kind: string, value: string) => `${kind} „${value}“`,
  en: (kind: string, value: string) => `${kind} “${value}”`,
};
const ALSO = {
  de: (conditions: string) => `und zugleich: ${conditions} – bleibt beim Bearbeiten erhalten.`,
  en: (conditions: string) => `and at the same time: ${conditions} – kept when editing.`,
};

export function ruleValueKey(index: number): string {
  return `rule-${index}-value`;
}

/** The row of one rule. It edits the rule's first condition and leaves the others as they are. */
export function buildRule(frame: SettingsFrame, rule: ExclusionRule, index: number): HTMLElement {
  const shownLabel = displayRuleLabel(rule.label ?? '');
  const name = shownLabel || `${t({ de: 'Regel', en: 'Rule' })} ${index + 1}`;
  const named = <Control extends HTMLElement>(control: Control, key: string, role: BilingualText) => {
    control.ariaLabel = `${name}: ${t(role)}`;
    return keyed(control, key);
  };
  const [primary, ...further] = MATCH_KINDS.filter(({ value }) => value in rule.match);
  // Moving the value to a kind that the rule holds already would overwrite that condition.
  const free = MATCH_KINDS.filter((kind) => !further.includes(kind));
  const offered = free.filter(
    (kind) => kind.value !== 'bundleId' || kind === primary || frame.environment.platform === 'darwin',
  );
  const { kind, value } = buildCondition(rule, primary?.value ?? 'name', offered);

  const mode = choiceSelect(MODES, rule.mode, (chosen) => {
    rule.mode = chosen;
  });
  const label = textInput(shownLabel, t({ de: 'Bezeichnung', en: 'Label' }));
  label.addEventListener('input', () => {
    rule.label = label.value;
  });
  const row = append(
    el('div', 'rule'),
    named(kind, `rule-${index}-kind`, { de: 'worauf die Regel achtet', en: 'what the rule looks for' }),
    named(value, ruleValueKey(index), { de: 'Wert', en: 'value' }),
    named(mode, `rule-${index}-mode`, { de: 'was mit dem Fenster geschieht', en: 'what happens to the window' }),
    named(label, `rule-${index}-label`, { de: 'Bezeichnung', en: 'label' }),
    removeButton(name, `rule-${index}-remove`, () => removeRule(frame, index)),
  );

  const issue = frame.issueFor(`${RULES_PATH}.${index}`);
  if (further.length === 0 && issue === undefined) return row;
  const conditions = further.map((each) => tf(CONDITION, each.label, rule.match[each.value] ?? ''));
  return append(
    el('div', 'rule-block'),
    row,
    further.length > 0 && el('p', 'hint rule-also', tf(ALSO, conditions.join(', '))),
    // What is refused of a rule is almost always its value.
    issue !== undefined && errorLine(issue, value),
  );
}

/** Another kind takes the value along; an empty value is no condition. */
function buildCondition(rule: ExclusionRule, first: MatchKind, kinds: typeof MATCH_KINDS) {
  let edited = first;
  const value = textInput(rule.match[first] ?? '', PLACEHOLDERS[first]);
  value.spellcheck = false;
  const apply = (kind: MatchKind) => {
    const { [edited]: _moved, ...others } = rule.match;
    const text = value.value.trim();
    rule.match = text === '' ? others : { ...others, [kind]: text };
    edited = kind;
    value.placeholder = PLACEHOLDERS[kind];
  };
  for (const edit of ['input', 'change']) value.addEventListener(edit, () => apply(edited));
  return { kind: choiceSelect(kinds, first, apply), value };
}

function removeRule(frame: SettingsFrame, index: number): void {
  const rules = frame.config.windows.exclusions;
  rules.splice(index, 1);
  frame.entryRemoved(RULES_PATH, index);
  frame.render(index < rules.length ? undefined : 'add-rule');
}

function displayRuleLabel(label: string): string {
  const known = DEFAULT_RULE_LABELS.find(([stored]) => stored.test(label));
  return known ? t({ de: label.replace(...known), en: label }) : label;
}
