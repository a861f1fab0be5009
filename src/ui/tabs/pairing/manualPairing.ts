import type { UiPairing } from '../../../shared/bridge/pairing.js';
import { t } from '../../../shared/i18n/texts.js';
import { countTokens } from '../../shared/calendarPairing.js';
import { append, el } from '../../shared/elements.js';
import { keyed } from '../../shared/focusKeys.js';
import type { CalendarAddresses } from './calendarAddresses.js';
import type { PairingFrame } from './frame.js';
import { TokenCreation } from './tokenCreation.js';

/** Pairing by address and token, for calendars that cannot ask by themselves. */
export class ManualPairing {
  readonly #tokens: TokenCreation;
  /** Whether the user opened or closed the block; null before the first time. */
  #isOpenByChoice: boolean | null = null;

  constructor(
    private readonly frame: PairingFrame,
    private readonly addresses: CalendarAddresses,
  ) {
    this.#tokens = new TokenCreation(frame, () => {
      this.#isOpenByChoice = false;
    });
  }

  build(pairing: UiPairing): HTMLElement {
    const details = el('details', 'settings-sub tech-notes manual-pairing');
    details.open = this.#isOpen(pairing);
    const summary = keyed(
      el('summary', '', t({ de: 'Manuell koppeln mit Adresse und Token', en: 'Pair manually with address and token' })),
      'manual-pairing',
    );
    // A toggle event would come for every drawing as well. The keyboard clicks, too.
    summary.addEventListener('click', () => {
      this.#isOpenByChoice = !details.open;
      if (this.addresses.dropOffer()) this.frame.render();
    });
    return append(
      details,
      summary,
      el(
        'p',
        'hint',
        t({
          de: 'Für eine ältere Version von Orvane: Adresse wählen, Token erstellen und im Kalender eintragen.',
          en: 'For an older version of Orvane: choose the address, create a token and enter it in the calendar.',
        }),
      ),
      this.#buildSteps(pairing),
    );
  }

  #isOpen(pairing: UiPairing): boolean {
    if (this.#tokens.isTokenShown || this.addresses.isAdding) return true;
    // With nothing paired and the connection off, only this block says why no token can be made.
    return this.#isOpenByChoice ?? (countTokens(pairing) === 0 && !pairing.apiEnabled);
  }

  #buildSteps(pairing: UiPairing): HTMLElement {
    const title = el('b', '', t({ de: 'Neuen Kalender koppeln', en: 'Pair a new calendar' }));
    title.id = 'pair-flow-title';
    const steps = el('div', 'pair-flow');
    steps.role = 'group';
    steps.setAttribute('aria-labelledby', title.id);
    return append(
      steps,
      title,
      append(
        el('div', 'pair-grid'),
        buildLabel('pair-origin', t({ de: 'Wo läuft er?', en: 'Where does it run?' })),
        this.addresses.build(pairing),
        buildLabel('pair-name', t({ de: 'Bezeichnung (optional)', en: 'Label (optional)' })),
        this.#tokens.buildForm(pairing, this.addresses.selected),
      ),
      this.#tokens.buildValues(pairing),
      buildGuide(),
      el(
        'p',
        'hint',
        t({
          de: 'Fragt der Browser, ob die Seite auf Geräte im lokalen Netzwerk zugreifen darf: erlauben. Nur so erreicht der Kalender Novlet auf diesem Rechner.',
          en: 'If the browser asks whether the page may access devices on the local network: allow it. Only then can the calendar reach Novlet on this computer.',
        }),
      ),
    );
  }
}

function buildLabel(inputId: string, text: string): HTMLElement {
  const label = el('label', 'pair-label', text);
  label.htmlFor = inputId;
  return label;
}

/** The names that the user will see in the calendar are set in bold. */
function buildGuide(): HTMLElement {
  return append(
    el('p', 'pair-guide'),
    t({
      de: 'In Orvane im Time Sheet Calendar das Zahnrad ',
      en: 'In Orvane, in the Time Sheet Calendar, open the gear ',
    }),
    el('b', '', t({ de: 'Einstellungen', en: 'Settings' })),
    t({ de: ' öffnen, unter „Signale“ ', en: ', under “Signals” choose ' }),
    el('b', '', t({ de: 'Signale von Orvane Novlet anzeigen', en: 'Show signals of Orvane Novlet' })),
    t({
      de: ' auswählen, „Adresse von Novlet“ und „Token“ eintragen, dann „Verbindung testen“ und „Speichern“.',
      en: ', enter “Address of Novlet” and “Token”, then click “Test connection” and “Save”.',
    }),
  );
}
