import type { RemoteHost } from '../../../../shared/config/remoteHosts.js';
import { sshConfigName } from '../../../../shared/config/sshConfigName.js';
import { t, tf } from '../../../../shared/i18n/texts.js';
import { append, el, field, textInput } from '../../../shared/elements.js';
import { keyed } from '../../../shared/focusKeys.js';
import { card } from '../card.js';
import { bound, switchField } from '../fields.js';
import type { SettingsFrame } from '../frame.js';
import { DISPLAY_NAME } from './connectionCard.js';
import type { LiveParts } from './liveParts.js';
import { answerOf } from './outcome.js';

const EMPTY_FORM = { alias: '', free: '', label: '', importHistory: true };

const LEAD = {
  de: 'Ein Linux-Rechner, auf dem du über SSH arbeitest: Seine Commits, Claude-Code-, Codex- und Copilot-Sessions, Dateiänderungen und SSH-Anmeldungen erscheinen unter seinem Namen in der „Tagesansicht“. Auf ihm wird nichts installiert.',
  en: 'A Linux machine that you work on over SSH: its commits, Claude Code, Codex and Copilot sessions, file changes and SSH logins appear under its name in “Day view”. Nothing is installed on it.',
};
const REQUIREMENTS = {
  de: (file: string) =>
    `Nötig sind ein Eintrag in ${file}, der Key im ssh-agent und der Host-Key, einmal mit „ssh <host>“ im Terminal bestätigt. Nach Passwort oder Passphrase fragt Novlet nie.`,
  en: (file: string) =>
    `It takes an entry in ${file}, the key in the ssh-agent and the host key, confirmed once with “ssh <host>” in a terminal. Novlet never asks for a password or a passphrase.`,
};
const NO_ALIASES = {
  de: (file: string) => `In ${file} ist kein Host eingetragen – die freie Eingabe user@host geht auch.`,
  en: (file: string) => `There is no host in ${file} – typing user@host works too.`,
};
const HISTORY = {
  de: 'An: Git liest die letzten 90 Tage, Claude Code, Codex und Copilot alle vorhandenen Sessions, die SSH-Anmeldungen so weit zurück, wie der Rechner sie aufbewahrt (höchstens 90 Tage). Aus: Die Aufzeichnung beginnt jetzt. Dateien beginnen immer jetzt.',
  en: 'On: git reads the last 90 days, Claude Code, Codex and Copilot every session there is, the SSH logins as far back as the machine keeps them (at most 90 days). Off: recording starts now. Files always start now.',
};
const AFTERWARDS = {
  de: 'Danach steht der Rechner in der Auswahl; mit „Speichern und übernehmen“ wird er gelesen.',
  en: 'Then the machine is in the list; “Save and apply” starts reading it.',
};
const NO_HOST = {
  de: 'Bitte einen SSH-Host wählen oder user@host eingeben.',
  en: 'Choose an SSH host or enter user@host.',
};

/** The card that puts a new host into the working copy. What was entered outlives every drawing. */
export class AddForm {
  #values = { ...EMPTY_FORM };
  #isBusy = false;
  /** Of the user's SSH configuration, read once. */
  #aliases: readonly string[] | 'unread' | 'reading' = 'unread';

  constructor(
    private readonly frame: SettingsFrame,
    private readonly live: LiveParts,
    private readonly onAdded: (host: RemoteHost) => void,
  ) {}

  get #configName(): string {
    return sshConfigName(this.frame.environment.platform);
  }

  build(): HTMLElement {
    if (this.#aliases === 'unread') void this.#readAliases();
    const label = this.#textField(
      'label',
      t({ de: 'Anzeigename (Standard: der Host)', en: 'Display name (default: the host)' }),
    );
    label.className = 'remote-label';
    const add = this.live.busyButton('adding', {
      className: 'btn btn-primary',
      focusKey: 'remote-add',
      text: t({ de: 'Hinzufügen und Verbindung testen', en: 'Add and test connection' }),
      busyText: t({ de: 'wird angelegt…', en: 'adding…' }),
      isBusy: () => this.#isBusy,
      press: () => this.#add(),
    });
    return append(
      card('remote-add', t({ de: 'Rechner hinzufügen', en: 'Add machine' })).card,
      el('p', 'hint card-lead', `${t(LEAD)} ${tf(REQUIREMENTS, this.#configName)}`),
      this.#buildHostField(),
      field(t(DISPLAY_NAME), label),
      switchField({
        ...bound('remote-add', this.#values, 'importHistory'),
        label: { de: 'Verlauf nachladen', en: 'Load history' },
        hint: HISTORY,
      }).row,
      append(el('div', 'field'), add, el('p', 'hint', t(AFTERWARDS))),
    );
  }

  async #readAliases(): Promise<void> {
    this.#aliases = 'reading';
    // A host can still be typed.
    this.#aliases = await tracker.listSshHosts().catch(() => []);
    this.live.changed('aliases');
  }

  /** Whichever of the two controls was used last holds the host. */
  #buildHostField(): HTMLElement {
    const values = this.#values;
    const list = keyed(el('select'), 'remote-add.alias');
    const free = this.#textField('free', t({ de: 'oder user@host', en: 'or user@host' }));
    free.ariaLabel = free.placeholder;
    free.spellcheck = false;
    list.addEventListener('change', () => {
      values.alias = list.value;
      if (list.value !== '') values.free = free.value = '';
    });
    free.addEventListener('input', () => {
      if (free.value.trim() !== '') values.alias = list.value = '';
    });
    const hint = el('p', 'hint live-box');
    this.live.follow(['aliases'], () => {
      const aliases = typeof this.#aliases === 'string' ? null : this.#aliases;
      const first =
        aliases === null
          ? { de: 'wird gelesen…', en: 'reading…' }
          : { de: '(Eintrag aus ~/.ssh/config wählen)', en: '(choose an entry from ~/.ssh/config)' };
      list.replaceChildren(new Option(t(first), ''), ...(aliases ?? []).map((alias) => new Option(alias, alias)));
      list.value = values.alias;
      hint.textContent = aliases?.length === 0 ? tf(NO_ALIASES, this.#configName) : '';
    });
    return append(field(t({ de: 'SSH-Host', en: 'SSH host' }), append(el('div', 'remote-add'), list, free)), hint);
  }

  #textField(name: 'free' | 'label', placeholder: string): HTMLInputElement {
    const { path, value, write } = bound('remote-add', this.#values, name);
    const input = keyed(textInput(value, placeholder), path);
    input.addEventListener('input', () => write(input.value));
    input.addEventListener('keydown', ({ key, isComposing }) => {
      if (key === 'Enter' && !isComposing && !this.#isBusy) void this.#add();
    });
    return input;
  }

  async #add(): Promise<void> {
    const { frame } = this;
    const { alias, free, label, importHistory } = this.#values;
    const wanted = (alias || free).trim();
    if (wanted === '') return this.#refuse(t(NO_HOST));
    this.#setBusy(true);
    const existingIds = frame.config.remote.hosts.map(({ id }) => id);
    const answer = await answerOf(tracker.newRemoteHost(wanted, label, existingIds, importHistory));
    this.#setBusy(false);
    if (!answer.ok) return this.#refuse(answer.message);
    this.#values = { ...EMPTY_FORM };
    frame.config.remote.hosts.push(answer.value);
    frame.message(null);
    this.onAdded(answer.value);
  }

  #setBusy(isBusy: boolean): void {
    this.#isBusy = isBusy;
    this.live.changed('adding');
  }

  #refuse(text: string): void {
    this.frame.message({ kind: 'error', text });
    this.frame.updateDirty();
  }
}
