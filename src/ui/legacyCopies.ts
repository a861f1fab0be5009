import type { LegacyCopiesAnswer } from '../shared/bridge/data.js';
import { t } from '../shared/i18n/texts.js';
import { trashCopiesInTurn } from './legacyCopiesFlow.js';
import { append, el } from './shared/elements.js';
import { keyedButton } from './shared/focusKeys.js';
import { lineIcon } from './shared/iconButtons.js';

const OUT_OF_BOX_ICON = 'M4.5 13v6.5h15V13M12 15V4.5M8 8.5l4-4 4 4';

/** Offers to clear away copies of the earlier Mac disk image, which never update and may start in place of this one. */
export class LegacyCopiesNotice {
  #band: HTMLElement | null = null;

  async start(): Promise<void> {
    // Only a program that quits refuses.
    const answer = await tracker.getLegacyCopies().catch(() => null);
    if (answer !== null) this.#draw(answer);
  }

  #draw(answer: LegacyCopiesAnswer): void {
    this.#remove();
    const main = document.querySelector('.page > main');
    if (answer.copies.length === 0 || main === null) return;
    this.#band = this.#build(answer);
    main.before(this.#band);
  }

  #remove(): void {
    this.#band?.remove();
    this.#band = null;
  }

  #build({ copies, error }: LegacyCopiesAnswer): HTMLElement {
    const title = el('h2', 'consent-title', t(copies.length === 1 ? ONE_COPY : SEVERAL_COPIES));
    title.id = 'legacy-title';
    const paths = append(el('ul', 'legacy-paths'), ...copies.map((copy) => el('li', 'is-selectable', copy)));
    const later = keyedButton('btn btn-quiet', t({ de: 'Später', en: 'Later' }), 'legacy-later', () => this.#remove());
    const trash = keyedButton('btn btn-primary', t(MOVE_TO_TRASH), 'legacy-trash', async () => {
      later.disabled = true;
      trash.disabled = true;
      this.#draw(await trashCopiesInTurn(copies, (copy) => tracker.trashLegacyCopy(copy)));
    });
    const problem = el('p', 'consent-error', error);
    problem.role = 'alert';
    problem.hidden = error === '';

    const band = el('section', 'consent-banner legacy-banner');
    band.id = 'legacy-banner';
    band.setAttribute('aria-labelledby', title.id);
    return append(
      band,
      append(
        el('div', 'consent-inner'),
        append(el('span', 'consent-mark'), lineIcon(OUT_OF_BOX_ICON, 'consent-icon')),
        append(el('div', 'consent-body'), title, el('p', 'consent-text', t(EXPLANATION)), paths),
        append(el('div', 'consent-actions'), later, trash),
        problem,
      ),
    );
  }
}

const ONE_COPY = { de: 'Eine ältere novlet-Version ist noch installiert', en: 'An older novlet is still installed' };
const SEVERAL_COPIES = {
  de: 'Ältere novlet-Versionen sind noch installiert',
  en: 'Older copies of novlet are still installed',
};
const MOVE_TO_TRASH = { de: 'In den Papierkorb legen', en: 'Move to Trash' };
const EXPLANATION = {
  de: 'Sie stammt aus dem früheren Disk-Image, aktualisiert sich nicht und kann bei der Anmeldung statt dieser Version starten. Lege sie in den Papierkorb – deine Daten bleiben erhalten. macOS fragt danach einmal erneut nach der Bildschirmaufnahme (und für WLAN-Namen nach den Ortungsdiensten); den Autostart schaltest du bei Bedarf in den Einstellungen wieder ein.',
  en: 'It comes from the earlier disk image, does not update itself and can start at login instead of this version. Move it to the Trash – your data is kept. macOS then asks once more for Screen Recording (and, for Wi-Fi names, for Location Services); switch the autostart on again in the settings if you want it.',
};
