import type { RemoteHost } from '../../../shared/config/remoteHosts.js';
import { type BilingualText, t } from '../../../shared/i18n/texts.js';
import { append, el } from '../../shared/elements.js';
import { keyedButton } from '../../shared/focusKeys.js';
import { attachHint } from '../../shared/tooltip.js';
import { stateDot } from './card.js';
import type { SettingsFrame } from './frame.js';
import { buildMachinePicker, type PickerOptions } from './machinePicker.js';
import { globalEntries, hostEntries, localEntries, type NavEntry } from './navEntries.js';
import { LOCAL, type Section, sectionName } from './sections.js';

export interface NavigationOptions extends PickerOptions {
  readonly brainSummary: string;
}

const AREAS_TO_COME = {
  de: 'Verbindung, Git, Claude Code, Codex, Copilot, Dateien und SSH-Anmeldungen – sobald der Rechner hinzugefügt ist.',
  en: 'Connection, Git, Claude Code, Codex, Copilot, Files and SSH logins – once the machine is added.',
};

export function navKey(section: Section): string {
  return `nav-${section}`;
}

/** The areas of the picked machine, and under them those for all machines. */
export function buildNavigation({ config, environment }: SettingsFrame, options: NavigationOptions): HTMLElement {
  const { selection, remote, brainSummary } = options;
  const { hosts } = config.remote;
  const host = hosts.find(({ id }) => id === selection.machine);
  const entries = host ? hostEntries(host, remote.statusOf(host.id)) : localEntries(config, environment);
  const nav = el('nav', 'settings-nav');
  nav.ariaLabel = t({ de: 'Bereiche der Einstellungen', en: 'Areas of the settings' });
  append(
    nav,
    buildBand(
      host || selection.isAdding
        ? { de: 'Was gelesen wird', en: 'What is read' }
        : { de: 'Was aufgezeichnet wird', en: 'What is recorded' },
      { de: 'pro Rechner', en: 'per machine' },
    ),
    append(
      el('div', 'nav-body'),
      buildMachinePicker(hosts, options),
      selection.isAdding ? el('p', 'hint', t(AREAS_TO_COME)) : buildList(selection.machine, entries, options),
    ),
    buildBand({ de: 'Für alle Rechner', en: 'For all machines' }),
    append(el('div', 'nav-body'), buildList(LOCAL, globalEntries(config, environment, brainSummary), options)),
  );
  remote.withStatus(() => {
    nav.querySelector('.nav-attention')?.remove();
    const attention = buildAttention(hosts, options);
    if (attention) nav.querySelector('.picker-row')?.after(attention);
    const summary = nav.querySelector('[data-section="connection"] .nav-summary');
    if (host && summary) summary.textContent = hostEntries(host, remote.statusOf(host.id))[0]?.summary ?? '';
  });
  return nav;
}

function buildBand(title: BilingualText, note?: BilingualText): HTMLElement {
  return append(el('div', 'nav-band'), el('span', '', t(title)), note && el('span', 'nav-band-note', t(note)));
}

/** The picked host shows its trouble in its own entry; the others would hide theirs in the closed list. */
function buildAttention(hosts: readonly RemoteHost[], { selection, remote }: NavigationOptions): HTMLElement | null {
  const troubles = hosts.flatMap(({ id, label }) => {
    const status = id === selection.machine ? undefined : remote.statusOf(id);
    return status?.state === 'error' || status?.state === 'disconnected' ? [`${label}: ${status.text}`] : [];
  });
  if (troubles.length === 0) return null;
  return append(el('p', 'nav-attention'), el('span', 'dot is-paused'), troubles.join(', '));
}

function buildList(machine: string, entries: readonly NavEntry[], options: NavigationOptions): HTMLElement {
  const { selection, marks, pick } = options;
  const items = entries.map(({ section, on, summary }) => {
    const key = navKey(section);
    const item = keyedButton('nav-item', '', key, () => pick({ ...selection, section, isAdding: false }, key));
    item.dataset['section'] = section;
    if (section === selection.section && !selection.isAdding) item.ariaCurrent = 'true';
    const line = el('span', 'nav-summary', summary);
    attachHint(item, () => line.textContent ?? '', { whenTruncated: line });
    const title = append(
      el('span', 'nav-title'),
      el('span', 'nav-name', sectionName(section)),
      marks.add(machine, section),
      section === 'g:brain' && el('span', 'pill', t({ de: 'Vorschau', en: 'Preview' })),
    );
    return append(item, stateDot(on), title, line);
  });
  return append(el('div', 'nav-list'), ...items);
}
