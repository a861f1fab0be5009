import type { ConfigIssue, ConfigSaveAnswer, TelemetryConsent } from '../../../shared/bridge/trackerApi.js';
import type { RemoteHost } from '../../../shared/config/remoteHosts.js';
import type { TrackerConfig } from '../../../shared/config/schema.js';
import { setCostCurrency } from '../../../shared/i18n/formatters.js';
import { t } from '../../../shared/i18n/texts.js';
import type { SettingsArea } from '../../areaContract.js';
import { buildLoadFailure, buildLoading, failureMessage, type Message } from '../../shared/message.js';
import { isPageBuiltFrom } from '../../shared/pageLanguage.js';
import { reloadInto } from '../../shared/reloadTarget.js';
import { BrainCard } from './assistant/brainCard.js';
import { showIssue } from './fieldIssues.js';
import type { Environment, SettingsFrame } from './frame.js';
import { navKey } from './navigation.js';
import { RemoteHostsCard } from './remote/remoteHostsCard.js';
import { LOCAL } from './sections.js';
import { SettingsView } from './settingsView.js';
import { WorkingCopy } from './workingCopy.js';

const SAVED = { de: 'Gespeichert.', en: 'Saved.' };
const RESTARTED = {
  de: 'Gespeichert. Die betroffenen Quellen wurden neu gestartet.',
  en: 'Saved. The affected sources were restarted.',
};

/** The settings area: it loads the working copy, keeps its edits while the user is elsewhere, and saves it in one piece. */
export class SettingsTab implements SettingsArea, SettingsFrame {
  onRendered: SettingsArea['onRendered'] = null;
  onDirtyChange: SettingsArea['onDirtyChange'] = null;
  onTelemetryChange: SettingsArea['onTelemetryChange'] = null;
  onDeleted: (() => void) | null = null;
  readonly environment: Environment = {
    isPackaged: false,
    platform: '',
    autostart: { supported: false, enabled: false, hint: '' },
    locale: null,
    processNames: [],
  };
  readonly #brain = new BrainCard();
  readonly #remote = new RemoteHostsCard(this);
  readonly #view: SettingsView;
  #copy: WorkingCopy | null = null;
  #message: Message | null = null;
  #isDirty = false;
  #isSaving = false;
  #lastSave: Promise<unknown> = Promise.resolve();
  #isSelected = false;
  /** The area was opened while a save ran, and has not seen what was saved elsewhere meanwhile. */
  #isReadOwed = false;

  constructor(private readonly panel: HTMLElement) {
    this.#view = new SettingsView(panel, {
      frame: this,
      remote: this.#remote,
      brain: this.#brain,
      save: () => {
        if (!this.#isSaving) this.#lastSave = this.#save();
      },
      discard: () => this.#discard(),
      goToIssue: () => this.#goToFirstIssue(),
    });
    // The fields have written the working copy by the time their events arrive here.
    for (const edit of ['input', 'change']) panel.addEventListener(edit, () => this.updateDirty());
  }

  setEnvironment(environment: Parameters<SettingsArea['setEnvironment']>[0]): void {
    Object.assign(this.environment, environment);
  }

  async activate(): Promise<void> {
    this.#isSelected = true;
    await this.#brain.load();
    if (!this.#isDirty && !this.#isSaving) this.#forgetOutcome();
    await this.#read({ keepsEdits: true });
    if (this.#isSelected) this.#remote.activate();
  }

  deactivate(): void {
    this.#isSelected = false;
    this.#remote.deactivate();
  }

  setWindowHidden(hidden: boolean): void {
    this.#remote.setWindowHidden(hidden);
  }

  forgetRecorded(): void {
    this.#brain.forgetAnswers();
  }

  show(section: string): void {
    this.#view.pickLinked(section);
    this.render();
  }

  setTelemetry(telemetry: TelemetryConsent): void {
    this.#copy?.takeSaved({ telemetry });
    if (this.#isSelected) this.render();
  }

  get config(): TrackerConfig {
    if (this.#copy === null) throw new Error('no card is built before the settings are read');
    return this.#copy.config;
  }

  get issues(): readonly ConfigIssue[] {
    return this.#copy?.issues ?? [];
  }

  issueFor(path: string): string | undefined {
    return this.#copy?.issueFor(path);
  }

  withIssue(path: string, field: HTMLElement): HTMLElement {
    const message = this.issueFor(path);
    if (message !== undefined) showIssue(field, message);
    return field;
  }

  entryRemoved(listPath: string, index: number): void {
    this.#copy?.entryRemoved(listPath, index);
  }

  message(message: Message | null): void {
    this.#message = message;
  }

  consentSaved(consent: TelemetryConsent): void {
    this.setTelemetry(consent);
    this.onTelemetryChange?.(consent);
  }

  async whenSaved(): Promise<void> {
    await this.#lastSave;
  }

  isSavedHost(id: string): boolean {
    return this.#copy?.isSavedHost(id) ?? false;
  }

  hostAdded({ id }: RemoteHost): void {
    this.#view.pickMachine(id);
    this.render(navKey('connection'));
  }

  hostRemoved({ remote }: TrackerConfig, withSignals: boolean): void {
    if (withSignals) this.onDeleted?.();
    this.#copy?.takeSaved({ remote });
    this.#view.pickMachine(LOCAL);
    this.render();
  }

  render(focusKey?: string): void {
    if (this.#copy === null) {
      const failure = this.#message && buildLoadFailure(this.#message, () => this.activate());
      this.panel.replaceChildren(failure ?? buildLoading('settings-loading'));
    }
    const counts = this.#copy === null ? {} : this.#view.draw(this.#isSaving, focusKey);
    this.onRendered?.({ counts, problems: [] });
  }

  updateDirty(): void {
    const copy = this.#copy;
    if (copy === null) return;
    const { isDirty } = copy;
    // That it was saved is old news once the user edits again.
    if (isDirty && this.#message?.kind === 'ok') this.#message = null;
    if (isDirty !== this.#isDirty) {
      this.#isDirty = isDirty;
      this.onDirtyChange?.(isDirty);
    }
    this.#view.update({ copy, isDirty, isSaving: this.#isSaving, message: this.#message });
  }

  #forgetOutcome(): void {
    this.#message = null;
    if (this.#copy) this.#copy.issues = [];
  }

  /** Takes over what is saved now, and draws. */
  async #read({ keepsEdits }: { readonly keepsEdits: boolean }): Promise<void> {
    try {
      const [saved, processNames] = await Promise.all([
        tracker.getConfig(),
        tracker.getProcessNamesToday(),
        this.#readLocale(),
      ]);
      this.environment.processNames = processNames;
      this.#view.commitTyping();
      // The answer of a running save is newer than this.
      if (this.#isSaving) this.#isReadOwed = true;
      else if (this.#copy && keepsEdits) this.#copy.merge(saved);
      else this.#copy = new WorkingCopy(saved);
    } catch (error) {
      this.#message = failureMessage(error);
    }
    this.render();
  }

  async #readLocale(): Promise<void> {
    try {
      this.environment.locale = await tracker.getLocale();
    } catch {
      // The one before stays.
    }
  }

  async #discard(): Promise<void> {
    this.#forgetOutcome();
    await this.#read({ keepsEdits: false });
    this.#view.refocusBar();
  }

  async #save(): Promise<void> {
    const copy = this.#copy;
    if (copy === null) return;
    this.#isSaving = true;
    this.#message = null;
    this.render();
    const sent = structuredClone(copy.config);
    let isSaved = false;
    try {
      // The bridge carries no NaN. As null it reaches the schema, which refuses it at its field.
      const answer = await tracker.saveConfig(JSON.parse(JSON.stringify(sent)));
      isSaved = answer.ok;
      this.#takeAnswer(copy, sent, answer);
    } catch (error) {
      this.#message = failureMessage(error);
    }
    this.#isSaving = false;
    this.render();
    this.#view.refocusBar();
    if (this.#isReadOwed) {
      this.#isReadOwed = false;
      await this.#read({ keepsEdits: true });
    }
    if (isSaved) await this.#followLocale();
  }

  #takeAnswer(copy: WorkingCopy, sent: TrackerConfig, answer: ConfigSaveAnswer): void {
    if (!answer.ok) {
      copy.issues = answer.issues;
      this.#view.pickIssue(copy.firstIssuePlace);
      return;
    }
    // A save can take seconds; what was typed meanwhile stays as an unsaved edit.
    this.#view.commitTyping();
    copy.issues = [];
    copy.merge(answer.config, sent);
    setCostCurrency(answer.config.usage.currency);
    this.#remote.refreshStatus();
    this.#message = answer.warning
      ? { kind: 'warn', text: answer.warning }
      : { kind: 'ok', text: t(answer.restarted ? RESTARTED : SAVED) };
  }

  /** The page takes its texts when it starts. A reload would cost unsaved edits, so with those it waits for the next save. */
  async #followLocale(): Promise<void> {
    await this.#readLocale();
    const { locale } = this.environment;
    if (locale === null || isPageBuiltFrom(locale)) return;
    this.#view.commitTyping();
    if (!this.#isDirty) reloadInto({ tab: 'einstellungen', section: 'g:appearance' });
  }

  #goToFirstIssue(): void {
    if (this.#view.focusShownIssue()) return;
    this.#view.pickIssue(this.#copy?.firstIssuePlace ?? null);
    this.render();
  }
}
