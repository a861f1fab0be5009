import type { UiDataInfo } from '../../../shared/bridge/data.js';
import type { UiStatus } from '../../../shared/bridge/status.js';
import { t } from '../../../shared/i18n/texts.js';
import type { DataArea } from '../../areaContract.js';
import { append, el } from '../../shared/elements.js';
import { focusByKey, focusedKey, keyedButton } from '../../shared/focusKeys.js';
import { buildLoadFailure, buildLoading, failureMessage, type Message } from '../../shared/message.js';
import { buildDatabaseFacts, countedTypes } from './databaseFacts.js';
import { DeletionCard } from './deletionCard.js';
import { PauseCard } from './pauseCard.js';
import { SourcesCard } from './sourcesCard.js';

const LICENCES = {
  de: 'Novlet enthält Software und Material Dritter: Node.js, die verwendeten Pakete samt SQLite und die Schrift Mulish. Ihre Hinweise und Lizenztexte stehen in THIRD-PARTY-NOTICES.txt. Dieses Fenster zeigt ein Browser, der auf dem Rechner installiert ist und nicht zu Novlet gehört.',
  en: 'Novlet contains software and material of other parties: Node.js, the packages it uses, including SQLite, and the Mulish typeface. Their notices and licence texts are in THIRD-PARTY-NOTICES.txt. This window is shown by a browser that is installed on the computer and is no part of Novlet.',
};

/** The area that tells what lies on this computer and how each source is doing, pauses the recording and deletes. */
export class DataTab implements DataArea {
  onRendered: DataArea['onRendered'] = null;
  onDeleted: (() => void) | null = null;
  /** Outlives the drawings, so that a screen reader hears an outcome. */
  readonly #live = el('div', 'sr-only');
  readonly #pause = new PauseCard((status) => this.setStatus(status));
  readonly #sources = new SourcesCard();
  readonly #database = el('section', 'card');
  readonly #deletion = new DeletionCard({
    tell: (message) => this.#tell(message),
    deleted: () => this.onDeleted?.(),
    ended: async (outcome, info) => {
      this.#info = info ?? this.#info;
      this.#tell(outcome);
      await this.activate();
    },
  });
  #info: UiDataInfo | null = null;
  #message: Message | null = null;
  /** Why the last reading failed. It is no news once one succeeds. */
  #failure: Message | null = null;

  constructor(private readonly panel: HTMLElement) {
    this.#live.ariaLive = 'polite';
    panel.after(this.#live);
  }

  async activate(): Promise<void> {
    if (!this.panel.hasChildNodes()) this.panel.append(buildLoading());
    try {
      const info = await tracker.getDataInfo();
      this.#info = info;
      this.#sources.show(info.collectors, info.platform);
      this.#pause.show(await tracker.getStatus());
      this.#failure = null;
    } catch (error) {
      this.#failure = failureMessage(error);
    }
    this.#render();
  }

  deactivate(): void {}

  setDemo(): void {
    this.#sources.isDemo = true;
  }

  setStatus(status: UiStatus): void {
    if (this.panel.hidden || this.#info === null) return;
    this.#pause.show(status);
    this.#sources.show(status.collectors, this.#info.platform);
  }

  /** The buttons that delete stand far below the banner. */
  #tell(message: Message | null): void {
    this.#message = message;
    this.#live.textContent = message?.text ?? '';
    this.#render();
    if (message !== null) this.panel.querySelector('.banner')?.scrollIntoView({ block: 'center' });
  }

  #render(): void {
    const { panel } = this;
    const info = this.#info;
    if (info === null) {
      panel.replaceChildren(this.#failure ? buildLoadFailure(this.#failure, () => this.activate()) : buildLoading());
      this.onRendered?.({ counts: {}, problems: [] });
      return;
    }
    // What stays on the page keeps its focus, its typed text and its place under the reader's eyes.
    if (!this.#pause.element.isConnected) {
      const columns = append(el('div', 'grid2'), this.#sources.element, this.#database);
      panel.replaceChildren(this.#pause.element, columns, this.#deletion.element, this.#buildLicences());
    }
    const focusKey = focusedKey(this.#database);
    this.#database.replaceChildren(...buildDatabaseFacts(info));
    focusByKey(this.#database, focusKey);
    for (const banner of panel.querySelectorAll('.banner')) banner.remove();
    for (const each of [this.#failure, this.#message]) {
      if (each) panel.prepend(el('p', `banner is-${each.kind}`, each.text));
    }
    this.onRendered?.({ counts: { collectors: this.#sources.count, types: countedTypes(info).length }, problems: [] });
  }

  #buildLicences(): HTMLElement {
    const label = t({ de: 'Drittanbieter-Hinweise öffnen', en: 'Open third-party notices' });
    const open = keyedButton('btn', label, 'licences', async () => {
      try {
        const problem = await tracker.openLicenses();
        if (problem !== '') this.#tell({ kind: 'error', text: problem });
      } catch (error) {
        this.#tell(failureMessage(error));
      }
    });
    return append(
      el('section', 'card'),
      el('h2', '', t({ de: 'Lizenzen', en: 'Licences' })),
      el('p', 'hint', t(LICENCES)),
      append(el('div', 'actions'), open),
    );
  }
}
