import { t, tf } from '../../../../shared/i18n/texts.js';
import type { AgentKind } from '../../../../shared/model/signals.js';
import { append, el, field, readNumber, textInput } from '../../../shared/elements.js';
import { keyed } from '../../../shared/focusKeys.js';
import { settingNumberInput } from '../fields.js';
import type { SettingsFrame } from '../frame.js';

const LIST_PATH = 'usage.subscriptions';
const AMOUNTS = { min: 0, max: 100_000, step: 0.01 };
const MAX_NAME_LENGTH = 80;

const AMOUNT = {
  de: (sign: string) => `Abo (${sign} pro Monat)`,
  en: (sign: string) => `Subscription (${sign} per month)`,
};
const SPREAD = {
  de: (measure: string) =>
    `Wird auf die Nutzung des Kalendermonats verteilt, im Verhältnis ${measure}, und in der „Tagesansicht“ und im Kalender als „effektiv“ gezeigt - vorläufig, solange der Monat läuft. Leer: kein Abo.`,
  en: (measure: string) =>
    `Spread over the usage of the calendar month, in proportion ${measure}, and shown as “effective” in “Day view” and in the calendar - provisional while the month is running. Empty: no subscription.`,
};
const BY_CREDITS = {
  de: 'zu den verbrauchten AI Credits (in einem Monat ohne Credits: zu den Tokens)',
  en: 'to the AI Credits used (in a month without credits: to the tokens)',
};
const BY_PRICE = {
  de: 'zum API-Gegenwert (in einem Monat ohne bepreiste Nutzung: zu den Tokens)',
  en: 'to the API equivalent (in a month without priced usage: to the tokens)',
};

/** Price and name of an agent's first subscription. Further ones, written into the file by hand, stay as they are. */
export function subscriptionFields(frame: SettingsFrame, agent: AgentKind): HTMLElement {
  const { subscriptions, currency } = frame.config.usage;
  let entry = subscriptions.find((each) => each.agent === agent);
  const index = entry ? subscriptions.indexOf(entry) : subscriptions.length;

  const amount = settingNumberInput(`${agent}-amount`, entry?.monthlyUsd ?? null, AMOUNTS, 140);
  amount.placeholder = t({ de: 'kein Abo', en: 'no subscription' });
  const name = textInput(entry?.label ?? '', t({ de: 'z. B. Max, Pro, Plus', en: 'e.g. Max, Pro, Plus' }));
  name.maxLength = MAX_NAME_LENGTH;
  const write = () => {
    const monthlyUsd = readNumber(amount);
    const replaced = entry ? 1 : 0;
    // An amount that cannot be read stays in the list, so that the save refuses it and does not drop it unseen.
    const isNone = amount.value.trim() === '' || monthlyUsd <= 0;
    entry = isNone ? undefined : { agent, label: name.value.trim(), monthlyUsd };
    subscriptions.splice(index, replaced, ...(entry ? [entry] : []));
    if (isNone && replaced > 0) frame.entryRemoved(LIST_PATH, index);
  };
  for (const input of [amount, name]) input.addEventListener('change', write);

  const hint = tf(SPREAD, t(agent === 'copilot' ? BY_CREDITS : BY_PRICE));
  return append(
    el('div', 'subscription'),
    frame.withIssue(`${LIST_PATH}.${index}`, field(tf(AMOUNT, currency === 'USD' ? '$' : '€'), amount, hint)),
    field(t({ de: 'Name des Abos', en: 'Name of the subscription' }), keyed(name, `${agent}-subscription`)),
  );
}
