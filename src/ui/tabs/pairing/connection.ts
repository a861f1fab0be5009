import type { ApiChange, UiPairing } from '../../../shared/bridge/pairing.js';
import { t, tf } from '../../../shared/i18n/texts.js';
import { append, checkbox, el, field, numberInput, readNumber, svgEl } from '../../shared/elements.js';
import { keyed, keyedButton } from '../../shared/focusKeys.js';
import { API_NOTE } from '../../shared/techNotes/apiNote.js';
import { buildNote } from '../../shared/techNotes/note.js';
import type { PairingFrame } from './frame.js';

/** The switch and the port of the API through which the calendars read. Both apply at once. */
export class Connection {
  #isSaving = false;
  /** What was typed into the port field and not taken yet. */
  #typedPort: string | null = null;
  /** Why the typed port was refused. */
  #portError: string | null = null;
  #isDetailsOpen = false;

  constructor(private readonly frame: PairingFrame) {}

  /** The user went elsewhere: coming back shows what is in force. */
  leave(): void {
    this.#typedPort = null;
    this.#portError = null;
  }

  /** Says why no calendar can read, while the connection is off. */
  buildWarning(): HTMLElement {
    const warning = el('div', 'banner is-warn api-warning');
    warning.role = 'status';
    const icon = svgEl('svg', { viewBox: '0 0 24 24', 'aria-hidden': 'true', class: 'icon warn-icon' });
    icon.append(svgEl('path', { d: 'M12 4.5 20.5 19h-17zM12 10.5v4M12 16.9v.1' }));
    const text = append(
      el('p'),
      el(
        'b',
        '',
        t({
          de: 'Die Verbindung zum Kalender ist ausgeschaltet. ',
          en: 'The connection to the calendar is switched off. ',
        }),
      ),
      t({
        de: 'Kein Kalender kann gerade Signale lesen – auch nicht mit einem gültigen Token. Token lassen sich erst wieder erstellen, wenn sie eingeschaltet ist.',
        en: 'No calendar can read signals right now – not even with a valid token. Tokens can be created again once it is switched on.',
      }),
    );
    const switchOn = keyedButton('btn', t({ de: 'Einschalten', en: 'Switch on' }), 'api-on', () =>
      this.#change({ enabled: true }, 'api-enabled'),
    );
    switchOn.disabled = this.#isSaving;
    return append(warning, icon, text, switchOn);
  }

  buildSwitch({ apiEnabled }: UiPairing): HTMLElement {
    const { row, input } = checkbox(
      t({ de: 'Gekoppelte Kalender dürfen lesen', en: 'Paired calendars may read' }),
      apiEnabled,
      t({
        de: 'Nur auf diesem Rechner (127.0.0.1), nur lesend und nur mit einem Token. Ausgeschaltet liest kein Kalender; die Kopplungen bleiben.',
        en: 'Only on this computer (127.0.0.1), read-only and only with a token. Switched off, no calendar reads; the pairings stay.',
      }),
    );
    keyed(input, 'api-enabled').disabled = this.#isSaving;
    input.addEventListener('change', () => this.#change({ enabled: input.checked }, 'api-enabled'));
    row.classList.add('api-switch');
    return row;
  }

  buildDetails(pairing: UiPairing): HTMLElement {
    const details = el('details', 'settings-sub tech-notes connection-details');
    details.open = this.#isDetailsOpen || this.#portError !== null;
    details.addEventListener('toggle', () => {
      this.#isDetailsOpen = details.open;
    });
    return append(
      details,
      el('summary', '', t({ de: 'Port und technische Details', en: 'Port and technical details' })),
      this.#buildPort(pairing),
      ...buildNote(API_NOTE),
    );
  }

  #buildPort(pairing: UiPairing): HTMLElement {
    const input = keyed(numberInput(pairing.apiPort, 1, 65_535, 110), 'api-port');
    if (this.#typedPort !== null) input.value = this.#typedPort;
    const canApply = () => !this.#isSaving && readNumber(input) !== pairing.apiPort;
    const apply = () => {
      // The bridge carries no NaN, and 0 is refused with the range.
      if (canApply()) void this.#change({ port: readNumber(input) || 0 }, 'api-port');
    };
    const button = keyedButton('btn', t({ de: 'Übernehmen', en: 'Apply' }), 'api-port-apply', apply);
    button.disabled = !canApply();
    input.addEventListener('input', () => {
      this.#typedPort = input.value;
      button.disabled = !canApply();
    });
    input.addEventListener('keydown', ({ key }) => {
      if (key === 'Enter') apply();
    });

    const row = field('Port', append(el('div', 'port-row'), input, button), portHint(pairing));
    if (this.#portError === null) return row;
    const error = el('p', 'field-error', this.#portError);
    error.id = 'api-port-error';
    input.ariaInvalid = 'true';
    input.setAttribute('aria-describedby', `${error.id} ${input.getAttribute('aria-describedby')}`);
    row.querySelector('.port-row')?.after(error);
    return row;
  }

  /** Saves and applies a change; that control has the focus afterwards. */
  async #change(change: ApiChange, focusKey: string): Promise<void> {
    const { frame } = this;
    const isPort = change.port !== undefined;
    this.#isSaving = true;
    this.#isDetailsOpen ||= isPort;
    frame.message = null;
    frame.focusNext = focusKey;
    frame.render();
    try {
      const answer = await tracker.setApi(change);
      if (answer.ok) {
        frame.pairing = answer.value;
        if (isPort) this.leave();
        frame.announce(changedText(change, answer.value));
      } else if (isPort) {
        this.#portError = answer.message;
      } else {
        frame.message = { kind: 'error', text: answer.message };
      }
    } catch (error) {
      frame.refused(error);
    }
    this.#isSaving = false;
    frame.focusNext = focusKey;
    frame.render();
  }
}

function portHint({ apiAddress, apiPort }: UiPairing): string {
  const wanted = String(apiPort);
  const used = apiAddress?.split(':').at(-1) ?? wanted;
  if (used !== wanted) return tf(OTHER_PORT, wanted, used);
  return t({
    de: 'Ist er belegt, versucht Novlet die nächsten; die Adresse oben nennt den, den es bekommen hat. Ein neuer Port gilt sofort, die Kalender brauchen dann die neue Adresse.',
    en: 'If it is taken, Novlet tries the next ones; the address above names the one it got. A new port applies at once, and the calendars then need the new address.',
  });
}

function changedText({ port }: ApiChange, { apiEnabled }: UiPairing): string {
  if (port !== undefined) return tf(PORT_TAKEN_OVER, port);
  return apiEnabled
    ? t({ de: 'Kalender dürfen lesen', en: 'Calendars may read' })
    : t({ de: 'Kein Kalender kann lesen', en: 'No calendar can read' });
}

const OTHER_PORT = {
  de: (wanted: string, used: string) => `Port ${wanted} war belegt, Novlet nimmt ${used} – die Adresse oben stimmt.`,
  en: (wanted: string, used: string) => `Port ${wanted} was taken, Novlet uses ${used} – the address above is right.`,
};
const PORT_TAKEN_OVER = {
  de: (port: number) => `Port ${port} übernommen`,
  en: (port: number) => `Port ${port} applied`,
};
