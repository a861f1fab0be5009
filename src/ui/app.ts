import type { UiBootstrap, UiStatus, UiTab } from '../shared/bridge/status.js';
import { UI_TABS } from '../shared/bridge/status.js';
import { setCostCurrency } from '../shared/i18n/formatters.js';
import { t } from '../shared/i18n/texts.js';
import type { Area, RenderResult } from './areaContract.js';
import { createAreas } from './areas.js';
import { CalendarHint } from './calendarHint.js';
import { ConsentBanner } from './consentBanner.js';
import { featuredDemoDays } from './demoBar.js';
import { DemoMarks } from './demoMarks.js';
import { LegacyCopiesNotice } from './legacyCopies.js';
import { RailUpdate, supportDetails } from './railUpdate.js';
import { RecordingCard } from './recordingCard.js';
import { byId } from './shared/byId.js';
import { isUiTab, lastTab, rememberTab, takeReloadTarget } from './shared/reloadTarget.js';
import { attachHint, hideTooltip } from './shared/tooltip.js';
import { WindowVisibility } from './shared/windowVisibility.js';
import { setOverviewPaneDefaultCollapsed } from './tabs/dayView/storedChoices.js';
import { installTestHook } from './testHook.js';

/** The program of the main page: its rail, its areas and what the main process pushes to them. */
export class App {
  readonly #areas = createAreas((tab) => byId(`panel-${tab}`));
  readonly #card = new RecordingCard((status) => this.#drawStatus(status));
  readonly #update = new RailUpdate();
  readonly #hint = new CalendarHint({ pair: () => this.select('koppeln') });
  readonly #consent = new ConsentBanner({
    explain: () => this.#openSettings('g:privacy'),
    answered: (consent) => this.#areas.einstellungen.setTelemetry(consent),
  });
  readonly #visibility = new WindowVisibility((hidden) => this.#setWindowHidden(hidden));
  #tab: UiTab | null = null;
  #bootstrap: UiBootstrap | null = null;
  #demo: DemoMarks | null = null;

  /** Settles when the first area is drawn. */
  async start(): Promise<void> {
    this.#wireRail();
    this.#wireAreas();

    const bootstrap = await tracker.bootstrap();
    this.#bootstrap = bootstrap;
    this.#takeBootstrap(bootstrap);
    // A window that is hidden while it starts has to be known as hidden before the first area may start a timer.
    this.#listen();

    const target = takeReloadTarget();
    const firstDay = bootstrap.demo && featuredDemoDays(bootstrap.demo.days)[0];
    if (firstDay) this.#areas.heute.startOn(firstDay.date);
    // The tray's menu may have chosen an area already.
    if (this.#tab !== null) return;
    await this.select(target?.tab ?? (bootstrap.demo ? null : lastTab()) ?? 'heute');
    if (target?.tab === 'einstellungen' && target.section) this.#areas.einstellungen.show(target.section);
  }

  /** Shows an area; the one that is shown already draws afresh. Settles when it is drawn. */
  async select(tab: UiTab): Promise<void> {
    if (tab !== this.#tab) {
      if (this.#tab) this.#areas[this.#tab].deactivate();
      hideTooltip();
      this.#tab = tab;
      rememberTab(tab);
      this.#hint.setTab(tab);
      this.#hint.refresh();
      this.#showPanel(tab);
    }
    await this.#areas[tab].activate();
  }

  #showPanel(tab: UiTab): void {
    document.getElementById('page-loading')?.remove();
    for (const each of UI_TABS) {
      const isSelected = each === tab;
      const button = byId(`tabbutton-${each}`);
      byId(`panel-${each}`).hidden = !isSelected;
      button.classList.toggle('is-active', isSelected);
      if (isSelected) button.setAttribute('aria-current', 'page');
      else button.removeAttribute('aria-current');
      if (isSelected) byId('page-title').textContent = button.querySelector('.tab-label')?.textContent ?? '';
    }
  }

  #wireRail(): void {
    for (const tab of UI_TABS) byId(`tabbutton-${tab}`).addEventListener('click', () => this.select(tab));
    byId('rec-privacy-link').addEventListener('click', () => this.select('einstellungen'));
    document.querySelector('.rail > .rec-card')?.before(this.#hint.element);
    document.querySelector('.rail')?.append(this.#update.card, this.#update.foot);
  }

  #wireAreas(): void {
    const { heute, auswertungen, einstellungen, koppeln } = this.#areas;
    for (const tab of UI_TABS) {
      const area: Area = this.#areas[tab];
      area.onRendered = (result) => {
        if (tab === 'heute') this.#demo?.setCurrentDay(heute.dayKey);
        this.#report(tab, result);
      };
      area.onDeleted = () => this.#forgetRecorded(tab);
    }
    heute.onOpenTab = (tab) => this.select(tab);
    heute.onOpenSettings = (section) => this.#openSettings(section);
    auswertungen.onOpenSettings = (section) => this.#openSettings(section);
    koppeln.onPairing = (pairing) => {
      this.#hint.setPairing(pairing);
      heute.setPairing(pairing);
    };
    einstellungen.onTelemetryChange = (consent) => this.#consent.draw(consent);
    this.#markUnsavedEdits();
  }

  #forgetRecorded(deleter: UiTab): void {
    for (const tab of UI_TABS) {
      const area: Area = this.#areas[tab];
      area.forgetRecorded?.();
    }
    // A deletion takes seconds, in which the user may have gone on.
    if (this.#tab !== null && this.#tab !== deleter) void this.select(this.#tab);
  }

  /** Edits stay in the settings while another area is shown; the rail reminds of them. */
  #markUnsavedEdits(): void {
    const button = byId('tabbutton-einstellungen');
    let isDirty = false;
    attachHint(button, () => (isDirty ? t({ de: 'Nicht gespeicherte Änderungen', en: 'Unsaved changes' }) : ''));
    this.#areas.einstellungen.onDirtyChange = (dirty) => {
      isDirty = dirty;
      button.classList.toggle('has-unsaved', dirty);
      if (dirty) button.ariaDescription = t({ de: 'nicht gespeicherte Änderungen', en: 'unsaved changes' });
      else button.removeAttribute('aria-description');
    };
  }

  async #openSettings(section: string): Promise<void> {
    await this.select('einstellungen');
    this.#areas.einstellungen.show(section);
  }

  #takeBootstrap(bootstrap: UiBootstrap): void {
    const { appVersion, platform, isPackaged, autostart, uitest, config, demo } = bootstrap;
    const { heute, auswertungen, einstellungen, daten } = this.#areas;
    setCostCurrency(config.usage.currency);
    einstellungen.setEnvironment({ isPackaged, platform, autostart });
    auswertungen.setEnvironment({ appVersion, platform, uitest });
    heute.setPlatform(platform);
    if (demo) {
      setOverviewPaneDefaultCollapsed(true);
      daten.setDemo();
      this.#demo = new DemoMarks(demo, {
        showDay: (dayKey) => this.#showDemoDay(dayKey),
        pairingChanged: () => this.#pairingChanged(),
      });
    }
    this.#drawStatus(bootstrap.status);
    this.#consent.draw(config.telemetry);
    this.#update.setAppVersion(appVersion);
    if (!uitest && !demo) void new LegacyCopiesNotice().start();
    if (uitest) {
      heute.startInDetailsForTest();
      installTestHook(heute);
    }
  }

  #listen(): void {
    tracker.onStatus((status) => this.#drawStatus(status));
    tracker.onUpdateStatus((update) => this.#update.setUpdate(update));
    this.#update.start();
    tracker.onNotesChanged(() => this.#areas.heute.reloadNotes());
    tracker.onWindowVisibility((visible) => this.#visibility.setWindowVisible(visible));
    const observe = () => this.#visibility.setDocumentHidden(document.visibilityState === 'hidden');
    document.addEventListener('visibilitychange', observe);
    observe();
    // A window that stands open behind others all day must not keep the graphics busy with its lights.
    const followFocus = () => document.body.classList.toggle('is-in-front', document.hasFocus());
    for (const change of ['focus', 'blur']) addEventListener(change, followFocus);
    followFocus();
    tracker.onSelectTab((tab) => {
      if (isUiTab(tab)) this.select(tab);
    });
    // A change between the bootstrap and this moment was pushed to nobody.
    tracker.getStatus().then(
      (status) => this.#drawStatus(status),
      () => {},
    );
  }

  #drawStatus(status: UiStatus): void {
    this.#areas.daten.setStatus(status);
    this.#hint.setApiEnabled(status.apiEnabled);
    if (!this.#bootstrap) return;
    this.#card.draw(status, this.#bootstrap.demo !== undefined);
    this.#update.setDetails(supportDetails(this.#bootstrap, status));
  }

  #setWindowHidden(hidden: boolean): void {
    document.body.classList.toggle('is-window-hidden', hidden);
    if (hidden) hideTooltip();
    for (const tab of UI_TABS) {
      const area: Area = this.#areas[tab];
      area.setWindowHidden?.(hidden);
    }
  }

  /** A drawing in the background is not the one that the sweep waits for. */
  #report(tab: UiTab, { counts, problems }: RenderResult): void {
    if (this.#bootstrap?.uitest && (this.#tab === null || this.#tab === tab)) {
      tracker.reportRendered({ tab, counts, problems });
    }
  }

  async #showDemoDay(dayKey: string): Promise<void> {
    if (this.#tab === 'heute') {
      await this.#areas.heute.load(dayKey);
      return;
    }
    this.#areas.heute.startOn(dayKey);
    await this.select('heute');
  }

  async #pairingChanged(): Promise<void> {
    await this.#hint.refresh();
    if (this.#tab === 'heute' || this.#tab === 'koppeln') await this.select(this.#tab);
  }
}
