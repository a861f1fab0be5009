import { t, tf } from '../../../../shared/i18n/texts.js';
import { append, el, textInput } from '../../../shared/elements.js';
import { keyed, keyedButton } from '../../../shared/focusKeys.js';
import { setText } from '../../../shared/update.js';
import { card } from '../card.js';
import { bound, settingField, switchField } from '../fields.js';
import { hostName, sectionName } from '../sections.js';
import { buildTestButton, buildTestOutcome } from './connectionTest.js';
import type { HostView } from './hostView.js';
import type { LiveStatus } from './liveStatus.js';

export const DISPLAY_NAME = { de: 'Anzeigename', en: 'Display name' };

const LEAD = {
  de: (name: string, alias: string) =>
    `Novlet erreicht ${name} über deinen eigenen SSH-Zugang (ssh ${alias}), nur lesend und ohne gespeichertes Passwort. Auf dem Rechner wird nichts installiert.`,
  en: (name: string, alias: string) =>
    `Novlet reaches ${name} through your own SSH access (ssh ${alias}), read-only and without a stored password. Nothing is installed on the machine.`,
};
const IDENTITY = {
  de: (alias: string, id: string) => `SSH-Host ${alias} · Kennung ${id}`,
  en: (alias: string, id: string) => `SSH host ${alias} · ID ${id}`,
};

export function buildConnection(view: HostView, status: LiveStatus, remove: () => void): HTMLElement {
  const { host, path } = view;
  const source = card('remote-connection', sectionName('connection'), host.enabled);
  source.card.dataset['remoteHost'] = host.id;
  return append(
    source.card,
    el('p', 'hint card-lead', tf(LEAD, hostName(host), host.sshAlias)),
    buildState(view, status),
    buildLabel(view),
    el('p', 'hint is-selectable', tf(IDENTITY, host.sshAlias, host.id)),
    switchField({
      ...bound(path, host, 'enabled'),
      label: { de: 'Diesen Rechner lesen', en: 'Read this machine' },
      hint: {
        de: 'Aus: dieser Rechner wird nicht abgefragt, alles andere läuft weiter; seine bisherigen Signale bleiben.',
        en: 'Off: this machine is not queried, everything else keeps running; its signals so far are kept.',
      },
      changed: source.setOn,
    }).row,
    buildRemoval(remove),
  );
}

function buildState(view: HostView, status: LiveStatus): HTMLElement {
  const state = status.node(view.host.id);
  state.classList.add('remote-conn-state');
  const hint = el('p', 'hint live-box is-selectable');
  view.live.follow(['status'], () => setText(hint, status.hintOf(view.host.id)));
  const line = append(el('div', 'remote-conn-line'), append(el('div'), state, hint), buildTestButton(view));
  return append(el('div', 'remote-conn'), line, buildTestOutcome(view));
}

function buildLabel({ frame, host, path }: HostView): HTMLElement {
  const setting = bound(path, host, 'label');
  const input = keyed(textInput(setting.value), setting.path);
  input.className = 'remote-label';
  input.addEventListener('input', () => setting.write(input.value));
  const hint = {
    de: 'So erscheint der Rechner in der „Tagesansicht“ und als Quelle in der API.',
    en: 'How the machine appears in “Day view” and as a source in the API.',
  };
  return settingField(frame, { ...setting, label: DISPLAY_NAME, hint }, input);
}

function buildRemoval(remove: () => void): HTMLElement {
  const hint = {
    de: 'Wirkt sofort, ohne Speichern. Danach fragt Novlet, ob die bisherigen Signale bleiben.',
    en: 'Takes effect at once, without saving. Then Novlet asks whether to keep the signals so far.',
  };
  return append(
    el('div', 'settings-sub remote-remove'),
    append(el('div'), el('strong', '', t({ de: 'Rechner entfernen', en: 'Remove machine' })), el('p', 'hint', t(hint))),
    keyedButton('btn btn-danger', t({ de: 'Rechner entfernen…', en: 'Remove machine…' }), 'remote-remove', remove),
  );
}
