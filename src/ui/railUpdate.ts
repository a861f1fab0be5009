import type { UiUpdateStatus } from '../shared/bridge/data.js';
import type { UiBootstrap, UiStatus } from '../shared/bridge/status.js';
import { t } from '../shared/i18n/texts.js';
import { RailUpdateMenu, RESTART_ICON } from './railUpdateMenu.js';
import { append, el } from './shared/elements.js';
import { keyedButton } from './shared/focusKeys.js';
import { lineIcon } from './shared/iconButtons.js';
import { attachHint } from './shared/tooltip.js';
import { setHidden, setText } from './shared/update.js';
import { AnswerOrder, updateLineText } from './shared/updateText.js';

/** How long the outcome of a look that the user asked for stays on the line. */
export const UP_TO_DATE_SHOWN_MS = 4_000;

const WARNING_ICON = 'M12 4L2.8 19.8h18.4zM12 10v4.5M12 17.2v.1';
const PACKAGE_ICON = 'M12 3l8 4.5v9L12 21l-8-4.5v-9zM4 7.5l8 4.5 8-4.5M12 12v9';

/** The foot of the rail: the version, what the update is doing, and a card once a new version waits. */
export class RailUpdate {
  readonly card = el('section', 'rail-update-card');
  readonly foot = el('div', 'rail-update');
  readonly #cardTitle = el('p', 'rail-update-card-title');
  readonly #line = el('button', 'rail-meta rail-update-line');
  readonly #version = el('span', 'rail-update-version');
  readonly #state = el('b', 'rail-update-state');
  readonly #bar = el('span', 'rail-update-bar');
  readonly #barFill = el('span', 'rail-update-bar-fill');
  readonly #menu = new RailUpdateMenu(this.#line, {
    act: () => this.#act(),
    setPreview: (preview) => this.#look(() => tracker.setUpdatePreview(preview)),
  });
  readonly #order = new AnswerOrder();
  #update: UiUpdateStatus | null = null;
  #appVersion = '…';
  #details = '';
  #startedByUser = false;
  #pause: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    this.#buildCard();
    this.#buildFoot();
    this.#draw();
  }

  /** The version that the line names until the main process has answered. */
  setAppVersion(version: string): void {
    this.#appVersion = version;
    this.#draw();
  }

  /** The hint of the line. */
  setDetails(details: string): void {
    this.#details = details;
  }

  /** Asks once; every later change is pushed. */
  start(): void {
    void this.#ask(() => tracker.getUpdateStatus());
  }

  setUpdate(update: UiUpdateStatus): void {
    this.#order.now();
    this.#show(update);
  }

  #buildCard(): void {
    this.#cardTitle.id = 'rail-update-card-title';
    this.card.setAttribute('aria-labelledby', this.#cardTitle.id);
    const restart = keyedButton('btn btn-resume', t(RESTART_NOW), 'update-restart', applyUpdate);
    restart.prepend(lineIcon(RESTART_ICON));
    this.card.append(
      append(el('div', 'rail-update-card-head'), lineIcon(PACKAGE_ICON, 'rail-update-card-icon'), this.#cardTitle),
      el('p', 'rail-update-card-text', t(INSTALLED_LATER)),
      restart,
    );
  }

  #buildFoot(): void {
    this.#line.type = 'button';
    this.#line.append(
      lineIcon(WARNING_ICON, 'rail-update-warn'),
      append(el('span', 'rail-update-text'), this.#version, this.#state),
      el('span', 'sr-only', t({ de: ' – Updates', en: ' – updates' })),
      append(this.#bar, this.#barFill),
    );
    attachHint(this.#line, () => (this.#menu.isOpen ? '' : this.#details));
    this.foot.append(this.#line, this.#menu.element);
  }

  #act(): void {
    const update = this.#update;
    if (update === null) return;
    if (update.phase === 'ready') {
      applyUpdate();
      return;
    }
    this.#look(() => tracker.checkForUpdates());
    this.#show({ ...update, phase: 'checking', message: null });
  }

  #look(request: () => Promise<UiUpdateStatus>): void {
    this.#startedByUser = true;
    clearTimeout(this.#pause);
    this.#order.now();
    void this.#ask(request);
  }

  async #ask(request: () => Promise<UiUpdateStatus>): Promise<void> {
    const number = this.#order.ask();
    // Only a program that quits refuses.
    const update = await request().catch(() => null);
    if (update !== null && this.#order.accept(number)) this.#show(update);
  }

  #show(update: UiUpdateStatus): void {
    this.#update = update;
    if (this.#startedByUser && update.phase !== 'checking') {
      clearTimeout(this.#pause);
      this.#pause = setTimeout(() => {
        this.#startedByUser = false;
        this.#draw();
      }, UP_TO_DATE_SHOWN_MS);
    }
    this.#draw();
  }

  #draw(): void {
    const update = this.#update;
    const { version, state, tone } = updateLineText(update, this.#appVersion, this.#startedByUser);
    const isWarning = tone === 'warn';
    this.#line.classList.toggle('is-warn', isWarning);
    setText(this.#version, isWarning ? '' : version);
    setText(this.#state, isWarning || state === '' ? state : ` · ${state}`);
    setHidden(this.#bar, update?.phase !== 'downloading');
    this.#barFill.style.width = `${update?.progress ?? 0}%`;

    const waiting = update?.availableVersion ?? '';
    setHidden(this.card, update?.phase !== 'ready');
    setText(this.#cardTitle, t({ de: `Version ${waiting} ist bereit`, en: `Version ${waiting} is ready` }));
    this.#menu.draw(update);
  }
}

const RESTART_NOW = { de: 'Jetzt neu starten', en: 'Restart now' };
const INSTALLED_LATER = {
  de: 'Wird beim nächsten Start installiert, oder gleich jetzt.',
  en: 'Installed on the next start, or now.',
};

/** A failure comes as a pushed state, and a success ends the window, often before its answer. */
function applyUpdate(): void {
  tracker.applyUpdate().catch(() => {});
}

/** What a support request needs to say. */
export function supportDetails(bootstrap: UiBootstrap, { apiEnabled, apiAddress }: UiStatus): string {
  const { appName, appVersion, platform, userDataPath } = bootstrap;
  const api = apiEnabled ? (apiAddress ?? t({ de: 'hört nicht', en: 'not listening' })) : t({ de: 'aus', en: 'off' });
  return [`${appName} ${appVersion} · ${platform}`, `API ${api}`, userDataPath].join('\n');
}
