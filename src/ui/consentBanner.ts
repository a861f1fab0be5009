import type { TelemetryConsent } from '../shared/bridge/trackerApi.js';
import { t } from '../shared/i18n/texts.js';
import { append, el, svgEl } from './shared/elements.js';
import { errorText } from './shared/errorText.js';

export interface ConsentBannerActions {
  /** Shows field by field what would be sent. */
  explain(): void;
  /** The answer is saved. */
  answered(consent: TelemetryConsent): void;
}

/** Asks once whether usage data may be sent. It stands above all areas until the answer is saved. */
export class ConsentBanner {
  #element: HTMLElement | null = null;

  constructor(private readonly actions: ConsentBannerActions) {}

  draw(consent: TelemetryConsent): void {
    if (consent.asked) {
      this.#element?.remove();
      this.#element = null;
      return;
    }
    const main = document.querySelector('.page > main');
    if (this.#element || !main) return;
    this.#element = this.#build();
    main.before(this.#element);
  }

  #build(): HTMLElement {
    const title = append(
      el('h2', 'consent-title', t({ de: 'Darf ', en: 'May ' })),
      el('span', 'consent-name', 'Novlet'),
      t({ de: ' Nutzungsdaten an Velmarin senden?', en: ' send usage data to Velmarin?' }),
    );
    title.id = 'consent-title';
    const text = append(
      el(
        'p',
        'consent-text',
        t({
          de: 'Welche Version läuft, welche Funktionen eingeschaltet sind, welche Fehler auftreten und eine zufällige Installations-ID. ',
          en: 'Which version runs, which features are switched on, which errors occur, and a random install ID. ',
        }),
      ),
      el('b', '', t({ de: 'Nie deine Daten', en: 'Never your data' })),
      t({
        de: ' – keine Fenstertitel, Dateien, Projekte, Zeiten oder Inhalte. Jederzeit änderbar in den Einstellungen.',
        en: ' – no window titles, files, projects, times or content. You can change this at any time in the settings.',
      }),
    );

    const error = el('p', 'consent-error');
    error.role = 'alert';
    error.hidden = true;
    const explain = button('btn-link', t({ de: 'Was genau?', en: 'What exactly?' }));
    explain.addEventListener('click', () => this.actions.explain());
    const decline = button('btn btn-quiet', t({ de: 'Nein, danke', en: 'No thanks' }));
    decline.dataset['consent'] = 'no';
    const accept = button('btn btn-primary', t({ de: 'Ja, teilen', en: 'Yes, share' }));
    accept.dataset['consent'] = 'yes';
    const answer = async (enabled: boolean) => {
      decline.disabled = true;
      accept.disabled = true;
      const problem = await this.#answer(enabled);
      error.textContent = problem;
      error.hidden = problem === '';
      decline.disabled = false;
      accept.disabled = false;
    };
    decline.addEventListener('click', () => answer(false));
    accept.addEventListener('click', () => answer(true));

    const banner = el('section', 'consent-banner');
    banner.id = 'consent-banner';
    banner.setAttribute('aria-labelledby', title.id);
    return append(
      banner,
      append(
        el('div', 'consent-inner'),
        paperPlane(),
        append(el('div', 'consent-body'), title, text),
        append(el('div', 'consent-actions'), explain, decline, accept),
        error,
      ),
    );
  }

  /** Answers an empty text, or why the answer was not saved. */
  async #answer(enabled: boolean): Promise<string> {
    try {
      const answer = await tracker.setTelemetryConsent(enabled);
      if (!answer.ok) return answer.message;
      this.actions.answered(answer.value);
      this.draw(answer.value);
      return '';
    } catch (error) {
      return errorText(error);
    }
  }
}

function button(className: string, label: string): HTMLButtonElement {
  const element = el('button', className, label);
  element.type = 'button';
  return element;
}

function paperPlane(): HTMLElement {
  const icon = svgEl('svg', { class: 'icon', viewBox: '0 0 24 24' });
  icon.append(svgEl('path', { d: 'M20.5 3.5L3.5 10l7 3.5 3.5 7zM10.5 13.5l10-10' }));
  const mark = append(el('span', 'consent-mark'), icon);
  mark.ariaHidden = 'true';
  return mark;
}
