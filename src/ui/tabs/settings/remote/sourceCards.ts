import { AGENT_FOLDERS } from '../../../../shared/agents/agentFolders.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import { append, el, textInput } from '../../../shared/elements.js';
import { keyed, keyedButton } from '../../../shared/focusKeys.js';
import { attachHint } from '../../../shared/tooltip.js';
import { card } from '../card.js';
import { bound, linesField, settingField, switchField } from '../fields.js';
import { hostName, type RemoteSection, sectionName } from '../sections.js';
import type { FolderBrowser } from './folderBrowser.js';
import { buildAddFolder, buildFolderList } from './folderRows.js';
import { type Agent, agentFolder } from './hostFolders.js';
import type { HostView } from './hostView.js';
import { buildSuggestButton, buildSuggestions } from './suggestions.js';

// The cards that say what is read from a machine.

type SourceSection = Exclude<RemoteSection, 'connection'>;

interface AgentTexts {
  readonly tool: BilingualText;
  readonly usage: BilingualText;
  readonly folder: BilingualText;
  /** Which settings of this computer the host follows. */
  readonly follows: BilingualText;
}

const TOKEN_USAGE = { de: 'samt Tokenverbrauch', en: 'including token usage' };
const SESSIONS_FOLDER = { de: 'Sessions-Ordner auf dem Rechner', en: 'Sessions folder on the machine' };

const AGENT_TEXTS: Readonly<Record<Agent, AgentTexts>> = {
  claude: {
    tool: { de: 'Claude Code', en: 'Claude Code' },
    usage: TOKEN_USAGE,
    folder: { de: 'Ordner mit den Protokollen', en: 'Folder with the transcripts' },
    follows: {
      de: 'Name der Sessions und Block-Pausen gelten wie bei „Claude Code“ auf diesem Rechner.',
      en: 'Session names and block breaks follow “Claude Code” on this computer.',
    },
  },
  codex: {
    tool: { de: 'Codex (CLI oder Desktop)', en: 'Codex (CLI or desktop)' },
    usage: TOKEN_USAGE,
    folder: SESSIONS_FOLDER,
    follows: followsBreaksOf('Codex'),
  },
  copilot: {
    tool: { de: 'GitHub Copilot (CLI oder VS Code über Remote)', en: 'GitHub Copilot (CLI or VS Code over remote)' },
    usage: { de: 'samt Tokens und AI Credits', en: 'including tokens and AI Credits' },
    folder: SESSIONS_FOLDER,
    follows: followsBreaksOf('Copilot'),
  },
};

export function buildSource(view: HostView, section: SourceSection, browser: FolderBrowser): HTMLElement {
  switch (section) {
    case 'git':
      return buildGit(view, browser);
    case 'files':
      return buildFiles(view, browser);
    case 'sessions':
      return buildSessions(view);
    default:
      return buildAgent(view, section, browser);
  }
}

function buildGit(view: HostView, browser: FolderBrowser): HTMLElement {
  const { frame, host, path } = view;
  const label = { de: 'Commits und Branchwechsel aufzeichnen', en: 'Record commits and branch switches' };
  const promise = {
    de: `Zeit und Nachricht jedes Commits und jeder Branchwechsel in den Repositorys auf ${hostName(host)} – kein Code.`,
    en: `Time and message of every commit and branch switch in the repositories on ${hostName(host)} – no code.`,
  };
  return append(
    sourceCard(view, 'git', label, promise),
    append(
      el('div', 'remote-folders'),
      buildFolderList(view, 'root', browser),
      append(el('div', 'actions'), buildAddFolder(view, 'root'), buildSuggestButton(view)),
      buildSuggestions(view),
      browser.box(view, 'root'),
    ),
    linesField(frame, {
      ...bound(`${path}.git`, host.git, 'authorEmails'),
      label: { de: 'Autoren-Mailadressen (eine pro Zeile)', en: 'Author email addresses (one per line)' },
      hint: {
        de: 'Vorbelegt mit git config --global user.email des Rechners („Verbindung testen“). Leer: es gilt die user.email des jeweiligen Repositorys.',
        en: 'Prefilled from git config --global user.email on the machine (“Test connection”). Empty: the user.email of each repository applies.',
      },
      rows: 2,
    }),
  );
}

function buildAgent(view: HostView, agent: Agent, browser: FolderBrowser): HTMLElement {
  const { frame, host, path } = view;
  const { tool, usage, folder, follows } = AGENT_TEXTS[agent];
  const promise = {
    de: `Wann und in welchem Arbeitsbereich du auf ${hostName(host)} mit ${tool.de} gearbeitet hast, ${usage.de}.`,
    en: `When and in which workspace you worked with ${tool.en} on ${hostName(host)}, ${usage.en}.`,
  };
  const usual = AGENT_FOLDERS[agent];
  const stored = agentFolder(host, agent);
  const setting = {
    path: `${path}.${stored.path}`,
    label: folder,
    hint: { de: `Leer: ${usual}`, en: `Empty: ${usual}` },
  };
  const input = keyed(textInput(stored.value ?? '', usual), setting.path);
  input.spellcheck = false;
  input.addEventListener('change', () => {
    const typed = input.value.trim();
    // As null it keeps following the usual folder.
    stored.write(typed === '' || typed === usual ? null : typed);
  });
  const start = () => agentFolder(host, agent).value ?? usual.slice(0, usual.lastIndexOf('/'));
  return append(
    sourceCard(view, agent, { de: 'Sessions aufzeichnen', en: 'Record sessions' }, promise),
    settingField(frame, setting, append(el('div', 'input-row'), input, browser.button(view, { kind: agent }, start))),
    browser.box(view, agent),
    el('p', 'hint', t(follows)),
  );
}

function buildFiles(view: HostView, browser: FolderBrowser): HTMLElement {
  const promise = {
    de: 'Jede Minute fragt ein find auf dem Rechner die Ordner nach geänderten Dateien: Neue und geänderte werden gesehen, gelöschte nicht. Die Aufzeichnung beginnt jetzt, frühere Änderungen werden nicht nachgeladen.',
    en: 'Every minute one find on the machine asks the folders for changed files: new and changed ones are seen, deleted ones are not. Recording starts now, earlier changes are not loaded.',
  };
  const grouping = {
    de: 'In der „Tagesansicht“ gliedert die Spalte Dateien die Änderungen dieses Rechners nach diesen Ordnern.',
    en: 'In “Day view”, the Files column groups the changes of this machine by these folders.',
  };
  return append(
    sourceCard(view, 'files', { de: 'Dateiänderungen aufzeichnen', en: 'Record file changes' }, promise),
    append(
      el('div', 'remote-folders'),
      buildFolderList(view, 'files', browser),
      append(el('div', 'actions'), buildAddFolder(view, 'files')),
      browser.box(view, 'files'),
      el('p', 'hint', t(grouping)),
    ),
    buildExclusions(view),
  );
}

function buildExclusions({ frame, host, path }: HostView): HTMLElement {
  const globs = bound(`${path}.files`, host.files, 'excludeGlobs');
  const copy = keyedButton(
    'btn',
    t({ de: 'Wie auf diesem Rechner', en: 'Same as this computer' }),
    'copy-globs',
    () => {
      globs.write([...frame.config.files.excludeGlobs]);
      frame.render();
    },
  );
  attachHint(
    copy,
    t({
      de: 'Übernimmt die Ausschlüsse von „Dateien“ auf diesem Rechner.',
      en: 'Copies the exclusions of “Files” on this computer.',
    }),
  );
  const lines = linesField(frame, {
    ...globs,
    label: { de: 'Ausgeschlossene Globs (eine pro Zeile)', en: 'Excluded globs (one per line)' },
    hint: {
      de: 'Wie lokal: relativ zum beobachteten Ordner, Groß-/Kleinschreibung zählt. Ordner der Form **/name/** werden gar nicht erst durchsucht.',
      en: 'As on this computer: relative to the watched folder, case-sensitive. Folders of the form **/name/** are not searched at all.',
    },
    rows: 5,
  });
  return append(el('div', 'remote-globs'), lines, copy);
}

function buildSessions(view: HostView): HTMLElement {
  const promise = {
    de: 'Wann du auf dem Rechner angemeldet warst, gelesen aus last oder wtmpdb und who. Es zählen nur Sitzungen mit Terminal (ssh im Terminal), nicht die Verbindungen von Novlet, git, scp oder VS Code Remote-SSH. Die Adresse, von der du dich angemeldet hast, bleibt im Fenster und geht nicht an die API.',
    en: 'When you were logged in to the machine, read from last or wtmpdb and who. Only sessions with a terminal count (ssh in a terminal), not the connections of Novlet, git, scp or VS Code Remote-SSH. The address you logged in from stays in the window and is not sent to the API.',
  };
  return sourceCard(view, 'sessions', { de: 'Anmeldungen aufzeichnen', en: 'Record logins' }, promise);
}

/** A card that begins with its switch and what that promises. */
function sourceCard({ host, path }: HostView, section: SourceSection, label: BilingualText, hint: BilingualText) {
  const source = card(`remote-${section}`, sectionName(section), host[section].enabled);
  const enabled = bound(`${path}.${section}`, host[section], 'enabled');
  return append(source.card, switchField({ ...enabled, label, hint, changed: source.setOn }).row);
}

function followsBreaksOf(agent: string): BilingualText {
  return {
    de: `Name der Sessions gilt wie bei „Claude Code“, die Block-Pausen wie bei „${agent}“ auf diesem Rechner.`,
    en: `Session names follow “Claude Code”, block breaks follow “${agent}” on this computer.`,
  };
}
