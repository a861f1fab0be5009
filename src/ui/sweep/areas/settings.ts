import { SETTINGS_SCRIPTS } from '../../../shared/sweep/areas/settings.js';
import { all, click, frames, offerScripts, one, textOf, typeInto, waitUntil, withText } from '../kit.js';

const ADD_HOST = 'Hinzufügen und Verbindung testen';
/** A save may start the collectors anew. */
const SAVE_LIMIT_MS = 10_000;

const area = () => one('#panel-einstellungen');
const card = (id: string) => one(`[data-settings="${id}"]`, area());
const status = () => textOf(one('.settings-bar-status', area()));
const saveButton = () => one('.settings-bar .btn-primary:enabled', area());
const sections = () => all('.nav-item[data-section]', area()).map(({ dataset }) => dataset['section'] ?? '');
const countMachines = () => all('.machine-option[data-machine]', area()).length;
const pickedMachine = () => textOf(one('.machine-current .machine-name', area())?.firstChild);
const isMarkedUnsaved = () => one('#tabbutton-einstellungen.has-unsaved') !== null;

offerScripts(SETTINGS_SCRIPTS, {
  showSection: (id) => click(one(`.nav-item[data-section="${id}"]`, area())),
  sections,

  navigationFits() {
    const navigation = one('.settings-nav', area());
    return navigation !== null && navigation.scrollHeight <= navigation.clientHeight;
  },

  wifiCard: () =>
    card('wifi') && {
      title: textOf(one('h2', card('wifi'))),
      boxes: all('label', card('wifi')).map((label) => ({
        label: textOf(one('span', label)),
        checked: one('input:checked', label) !== null,
        disabled: one('input:disabled', label) !== null,
      })),
    },

  async openRemoteAdd() {
    if (!click(one('.picker-row .add-btn', area())) || !card('remote-add')) return null;
    // The form asks for the hosts of the SSH configuration.
    await frames();
    const form = card('remote-add');
    const history = all('label', form).find((label) => textOf(label).startsWith('Verlauf nachladen')) ?? null;
    return {
      title: textOf(one('h2', form)),
      machines: countMachines(),
      picker: one('select', form) !== null,
      historyChecked: one('input:checked', history) !== null,
      addButton: withText('button', ADD_HOST, form) !== null,
    };
  },

  async addHost(destination) {
    if (!typeInto(one<HTMLInputElement>('input[type="text"]', card('remote-add')), destination)) return null;
    if (click(withText('button', ADD_HOST, card('remote-add')))) {
      await waitUntil(() => pickedMachine() === destination && one('.remote-test > *', card('remote-connection')));
    }
    return {
      machines: countMachines(),
      picked: pickedMachine(),
      sections: sections().filter((id) => !id.startsWith('g:')),
      bar: status(),
    };
  },

  pickLocal: () => void click(one('.machine-option[data-machine="local"]', area())),
  countMachines,

  pickAppearance(what, value) {
    const select = all<HTMLSelectElement>('select', card('appearance'))[what === 'language' ? 0 : 1];
    if (!select) return false;
    select.value = value;
    commit(select);
    return select.value === value;
  },

  typeNumber(label, value) {
    const input = fieldOf(label);
    if (!input) return false;
    typeInto(input, String(value));
    commit(input);
    return true;
  },

  field(label) {
    const input = fieldOf(label);
    return input && { value: input.value, marked: isMarkedUnsaved() };
  },

  isMarkedUnsaved,

  focusedField() {
    const focused = document.activeElement;
    return {
      focusedLabel: focused?.id ? textOf(one(`label[for="${focused.id}"]`)) : '',
      focusedInvalid: focused?.ariaInvalid === 'true',
      fineVisible: Boolean(focused?.closest('.settings-sub') && !focused.closest('details')),
    };
  },

  clickSave: () => click(saveButton()),

  async save() {
    const clicked = saveButton();
    if (!click(clicked)) return null;
    const isOver = await waitUntil(() => saveButton() && saveButton() !== clicked && status(), SAVE_LIMIT_MS);
    return isOver ? status() : null;
  },

  async discard() {
    const before = status();
    const button = one('.settings-bar-actions .btn:not(.btn-primary):enabled', area());
    return click(button) && waitUntil(() => status() !== before);
  },
});

function fieldOf(label: string): HTMLInputElement | null {
  const control = all<HTMLLabelElement>('label.label', area()).find((each) => textOf(each).startsWith(label))?.control;
  return control instanceof HTMLInputElement ? control : null;
}

function commit(control: HTMLElement): void {
  control.dispatchEvent(new Event('change', { bubbles: true }));
}
