import type { RemoteHost } from '../../../shared/config/remoteHosts.js';
import { t } from '../../../shared/i18n/texts.js';
import { append, el } from '../../shared/elements.js';
import { keyedButton } from '../../shared/focusKeys.js';
import { lineIcon } from '../../shared/iconButtons.js';
import { attachHint } from '../../shared/tooltip.js';
import { stateDot } from './card.js';
import type { Marks } from './marks.js';
import type { RemoteHostsCard } from './remote/remoteHostsCard.js';
import { hostName, LOCAL } from './sections.js';
import { machineSelection, type Selection } from './selection.js';

export interface PickerOptions {
  readonly selection: Selection;
  readonly marks: Marks;
  readonly remote: Pick<RemoteHostsCard, 'statusOf' | 'statusNode' | 'withStatus'>;
  /** Shows that, with the focus on the control of that key. */
  pick(selection: Selection, focusKey: string): void;
}

const PICKER_KEY = 'machine';
const ADD = { de: 'Rechner hinzufügen', en: 'Add machine' };
const PLUS = 'M12 5.5v13M5.5 12h13';
const CHEVRON = 'm7 10 5 5 5-5';

/** The picked machine, the list of all of them and the way to a new one. */
export function buildMachinePicker(hosts: readonly RemoteHost[], options: PickerOptions): HTMLElement {
  const { selection, pick } = options;
  const add = () => pick({ ...selection, isAdding: true }, PICKER_KEY);
  const current = buildCurrent(hosts, options);
  const addButton = append(keyedButton('btn btn-icon-only add-btn', '', 'add-machine', add), lineIcon(PLUS));
  addButton.ariaLabel = t(ADD);
  attachHint(addButton, t(ADD));

  const list = append(el('div', 'machine-list'), ...[undefined, ...hosts].map((host) => buildOption(host, options)));
  list.role = 'listbox';
  list.ariaLabel = t({ de: 'Rechner', en: 'Machines' });
  const addOption = append(keyedButton('machine-option is-add', '', 'add-option', add), lineIcon(PLUS), t(ADD));
  const pop = append(el('div', 'machine-pop'), list, addOption);
  const row = append(el('div', 'picker-row'), current, addButton, pop);

  setOpen(row, false);
  current.addEventListener('click', () => {
    setOpen(row, current.ariaExpanded === 'false');
    (list.querySelector<HTMLElement>('[aria-selected="true"]') ?? addOption).focus();
  });
  pop.addEventListener('keydown', (event) => moveFocus(pop, event));
  return row;
}

/** For the life of the window: a click elsewhere and Escape close the list, whichever drawing it belongs to. */
export function closeMachineListOnLeave(panel: HTMLElement): void {
  const openRow = () => panel.querySelector('.machine-current[aria-expanded="true"]')?.parentElement;
  document.addEventListener('click', (event) => {
    const row = openRow();
    if (row && !event.composedPath().includes(row)) setOpen(row, false);
  });
  panel.addEventListener('keydown', ({ key }) => {
    const row = key === 'Escape' && openRow();
    if (!row) return;
    setOpen(row, false);
    row.querySelector<HTMLElement>('.machine-current')?.focus();
  });
}

function setOpen(row: HTMLElement, isOpen: boolean): void {
  row.querySelector('.machine-current')?.setAttribute('aria-expanded', String(isOpen));
  row.querySelector('.machine-pop')?.toggleAttribute('hidden', !isOpen);
}

function buildCurrent(hosts: readonly RemoteHost[], options: PickerOptions): HTMLElement {
  const { machine, isAdding } = options.selection;
  const button = keyedButton('machine-current', '', PICKER_KEY);
  button.ariaLabel = t({ de: 'Rechner wählen', en: 'Choose machine' });
  button.ariaHasPopup = 'listbox';
  const host = hosts.find(({ id }) => id === machine);
  const face = isAdding
    ? [lineIcon(PLUS), el('span', 'machine-name', t({ de: 'Neuer Rechner', en: 'New machine' }))]
    : buildFace(host, options);
  append(button, ...face, lineIcon(CHEVRON));
  button.ariaDescription = button.querySelector('.machine-name')?.textContent ?? null;
  return button;
}

/** Without a host it stands for this computer. */
function buildOption(host: RemoteHost | undefined, options: PickerOptions): HTMLElement {
  const { selection, remote, pick } = options;
  const machine = host?.id ?? LOCAL;
  const option = keyedButton('machine-option', '', `machine-${machine}`, () =>
    pick(machineSelection(machine), PICKER_KEY),
  );
  option.role = 'option';
  option.dataset['machine'] = machine;
  option.ariaSelected = String(machine === selection.machine && !selection.isAdding);
  const state = host ? remote.statusNode(host.id) : el('span', '', t({ de: 'lokal', en: 'local' }));
  state.classList.add('machine-state');
  return append(option, ...buildFace(host, options), state);
}

function buildFace(host: RemoteHost | undefined, { remote, marks }: PickerOptions): HTMLElement[] {
  const dot = host ? remote.statusNode(host.id) : stateDot(true);
  dot.classList.add('machine-dot');
  dot.ariaHidden = 'true';
  const name = el('span', '', host ? hostName(host) : t({ de: 'Dieser Rechner', en: 'This computer' }));
  return [dot, append(el('span', 'machine-name'), name, marks.add(host?.id ?? LOCAL))];
}

function moveFocus(pop: HTMLElement, event: KeyboardEvent): void {
  if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
  event.preventDefault();
  const options = [...pop.querySelectorAll('button')];
  const index = options.findIndex((option) => option.matches(':focus'));
  options.at((index + (event.key === 'ArrowDown' ? 1 : -1)) % options.length)?.focus();
}
