import { PAIRING_AREA_SCRIPTS } from '../../../shared/sweep/areas/pairingArea.js';
import {
  all,
  click,
  offerScripts,
  one,
  pressKey,
  storedText,
  textOf,
  textsOf,
  typeInto,
  waitUntil,
  widthOf,
  withText,
} from '../kit.js';
import { focusKey } from './areaKit.js';

/** Each change of the connection starts the runtime anew. */
const CHANGE_LIMIT_MS = 10_000;

const area = () => one('#panel-koppeln');
const apiSwitch = () => one<HTMLInputElement>('.api-switch input[type="checkbox"]', area());
const warning = () => one('.api-warning', area());
/** The switch is disabled while a change is on its way. */
const changeIsOver = () => waitUntil(() => apiSwitch()?.disabled === false, CHANGE_LIMIT_MS);

offerScripts(PAIRING_AREA_SCRIPTS, {
  async createToken(label) {
    click(one('.manual-pairing:not([open]) > summary', area()));
    if (!typeInto(one<HTMLInputElement>('.token-label', area()), label)) return null;
    if (!click(withText('button', 'Token erstellen', area()))) return null;
    await waitUntil(() => all('.copy-row', area()).length === 2);
    return {
      feed: textsOf('.feed-what', area()),
      copies: textsOf('.copy-row .copy-label', area()),
      open: one('.manual-pairing[open] .pair-flow', area()) !== null,
      focused: focusKey(),
    };
  },

  widenLog() {
    const splitter = one('.pairing-splitter', area());
    const log = () => one('.pairing-log', area());
    if (!splitter || !log()) return null;
    const before = Math.round(widthOf(log()));
    splitter.focus();
    pressKey(splitter, 'ArrowLeft');
    return { before, after: Math.round(widthOf(log())), stored: storedText('ov.pairing.logWidth.v1') };
  },

  async movePortAndSwitchOff(port) {
    const details = one<HTMLDetailsElement>('.connection-details', area());
    const [field, apply] = [one<HTMLInputElement>('.port-row input', details), one('button.btn', details)];
    if (!apiSwitch() || !details || !field || !apply) return null;
    const atFirst = {
      switchLabel: textOf(apiSwitch()?.labels?.[0]),
      checkedBefore: apiSwitch()?.checked ?? false,
      summary: textOf(one('summary', details)),
    };

    details.open = true;
    field.focus();
    typeInto(field, String(port));
    apply.click();
    await changeIsOver();
    const moved = { address: addressToCopy(), focused: focusKey() };

    click(apiSwitch());
    await changeIsOver();
    warning()?.scrollIntoView({ block: 'center' });
    return {
      ...atFirst,
      ...moved,
      addressOff: addressToCopy(),
      offShown: warning() !== null && apiSwitch()?.checked === false,
      offStatus: textOf(one('.pairing-status b', area())),
    };
  },

  async switchOn() {
    if (!click(one('button', warning()))) return null;
    await changeIsOver();
    return { checked: apiSwitch()?.checked ?? false, warning: warning() !== null, focused: focusKey() };
  },
});

function addressToCopy(): string {
  const row = all('.copy-row', area()).find((each) => withText('.copy-label', 'Adresse von Novlet', each));
  return one<HTMLInputElement>('input', row ?? null)?.value ?? '';
}
