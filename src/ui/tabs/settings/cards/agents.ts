import { AGENT_FOLDERS } from '../../../../shared/agents/agentFolders.js';
import type { TrackerConfig } from '../../../../shared/config/schema.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import type { AgentKind } from '../../../../shared/model/signals.js';
import { append, el, textInput } from '../../../shared/elements.js';
import { keyed, keyedButton } from '../../../shared/focusKeys.js';
import { advanced, card } from '../card.js';
import { TITLE_MODE_LABELS } from '../choices.js';
import {
  bound,
  choiceField,
  choicesOf,
  pickFolders,
  type Setting,
  settingField,
  switchField,
  wholeField,
} from '../fields.js';
import type { SettingsFrame } from '../frame.js';
import { sectionName } from '../sections.js';
import { subscriptionFields } from './subscription.js';

/** What sets the card of one agent apart. */
interface AgentCard {
  readonly section: keyof typeof AGENT_FOLDERS;
  readonly agent: AgentKind;
  readonly promise: BilingualText;
  /** How a session gets its name. */
  readonly naming: HTMLElement;
  folderIn(config: TrackerConfig): Setting<string | null>;
}

const OF_PROMPTS = {
  de: 'Vom Text deiner Prompts höchstens den Anfang des ersten, als Name der Session.',
  en: 'Of the text of your prompts, at most the start of the first one, as the name of the session.',
};
const SESSIONS_FOLDER = { de: 'Ordner mit den Sessions', en: 'Folder with the sessions' };

export function buildClaude(frame: SettingsFrame): HTMLElement {
  return buildAgent(frame, {
    section: 'claude',
    agent: 'claude-code',
    promise: {
      de: 'Wann und in welchem Arbeitsbereich du mit Claude Code gearbeitet hast, samt Tokenverbrauch.',
      en: 'When and in which workspace you worked with Claude Code, including token usage.',
    },
    naming: choiceField(frame, {
      ...bound('claude', frame.config.claude, 'titles'),
      label: { de: 'Name einer Session', en: 'Name of a session' },
      hint: {
        de: 'Vergibt Claude Code keinen Titel, gelten die ersten 80 Zeichen des ersten Prompts. Die ersten 200 Zeichen des ersten Prompts werden gespeichert und im Tooltip gezeigt. „Nur der Arbeitsbereich“ speichert keinerlei Text aus deinen Eingaben. Gilt auch für Codex und Copilot.',
        en: 'If Claude Code gives no title, the first 80 characters of the first prompt are used. The first 200 characters of the first prompt are stored and shown in the tooltip. “Workspace only” stores no text at all from your input. Applies to Codex and Copilot too.',
      },
      choices: choicesOf(TITLE_MODE_LABELS),
    }),
    folderIn: ({ claude }) => ({
      ...bound('claude', claude, 'projectsDir'),
      label: { de: 'Ordner mit den Protokollen', en: 'Folder with the transcripts' },
      hint: { de: `Leer: ${AGENT_FOLDERS.claude}`, en: `Empty: ${AGENT_FOLDERS.claude}` },
    }),
  });
}

export function buildCodex(frame: SettingsFrame): HTMLElement {
  const naming = {
    de: 'Codex vergibt keine Titel: eine Session heißt nach ihrem ersten Prompt. Den Namen bestimmt die Einstellung „Name einer Session“ bei Claude Code. Kosten zeigt Novlet nur für Modelle mit bekanntem Listenpreis.',
    en: 'Codex gives no titles: a session is named after its first prompt. The setting “Name of a session” under Claude Code decides the name. Novlet shows costs only for models with a known list price.',
  };
  return buildAgent(frame, {
    section: 'codex',
    agent: 'codex',
    promise: {
      de: 'Wann und in welchem Arbeitsbereich du mit Codex (CLI oder Desktop) gearbeitet hast, samt Tokenverbrauch.',
      en: 'When and in which workspace you worked with Codex (CLI or desktop), including token usage.',
    },
    naming: el('p', 'hint', t(naming)),
    folderIn: ({ codex }) => ({
      ...bound('codex', codex, 'sessionsDir'),
      label: SESSIONS_FOLDER,
      hint: emptyMeans('$CODEX_HOME/sessions', AGENT_FOLDERS.codex),
    }),
  });
}

export function buildCopilot(frame: SettingsFrame): HTMLElement {
  const naming = {
    de: 'Den Namen einer Session vergibt Copilot; ohne ihn heißt sie nach ihrem ersten Prompt. Was davon gespeichert wird, bestimmt die Einstellung „Name einer Session“ bei Claude Code. Copilot rechnet in AI Credits ab: Novlet zeigt die Credits statt eines Listenpreises.',
    en: 'Copilot names a session; without a name it is named after its first prompt. The setting “Name of a session” under Claude Code decides what of it is stored. Copilot bills in AI Credits: Novlet shows the credits instead of a list price.',
  };
  return buildAgent(frame, {
    section: 'copilot',
    agent: 'copilot',
    promise: {
      de: 'Wann und in welchem Arbeitsbereich du mit GitHub Copilot gearbeitet hast – in der CLI, in der Copilot-App oder im Agent-Modus von VS Code –, samt Tokens und AI Credits.',
      en: 'When and in which workspace you worked with GitHub Copilot – in the CLI, in the Copilot app or in the agent mode of VS Code –, including tokens and AI Credits.',
    },
    naming: el('p', 'hint', t(naming)),
    folderIn: ({ copilot }) => ({
      ...bound('copilot', copilot, 'sessionStateDir'),
      label: SESSIONS_FOLDER,
      hint: emptyMeans('$COPILOT_HOME/session-state', AGENT_FOLDERS.copilot),
    }),
  });
}

function buildAgent(frame: SettingsFrame, { section, agent, promise, naming, folderIn }: AgentCard): HTMLElement {
  const settings = frame.config[section];
  const source = card(section, sectionName(section), settings.enabled);
  return append(
    source.card,
    switchField({
      ...bound(section, settings, 'enabled'),
      label: { de: 'Sessions aufzeichnen', en: 'Record sessions' },
      hint: `${t(promise)} ${t(OF_PROMPTS)}`,
      changed: source.setOn,
    }).row,
    naming,
    subscriptionFields(frame, agent),
    advanced(
      folderField(frame, folderIn),
      wholeField(frame, {
        ...bound(section, settings, 'blockGapMinutes'),
        label: { de: 'Neuer Block nach einer Pause von (Minuten)', en: 'New block after a break of (minutes)' },
        min: 1,
        max: 600,
      }),
    ),
  );
}

function folderField(frame: SettingsFrame, folderIn: AgentCard['folderIn']): HTMLElement {
  const setting = folderIn(frame.config);
  const input = keyed(textInput(setting.value ?? ''), setting.path);
  input.spellcheck = false;
  input.addEventListener('change', () => setting.write(input.value.trim() || null));
  const text = t({ de: 'Ordner wählen…', en: 'Choose folder…' });
  const choose = keyedButton('btn', text, `${setting.path}-choose`, async () => {
    const picked = await pickFolders(frame);
    // A save may have ended while the dialog was open.
    if (picked?.[0] !== undefined) folderIn(frame.config).write(picked[0]);
    frame.render(picked === null ? setting.path : `${setting.path}-choose`);
  });
  return settingField(frame, setting, append(el('div', 'input-row'), input, choose));
}

function emptyMeans(named: string, usual: string): BilingualText {
  return { de: `Leer: ${named} bzw. ${usual}`, en: `Empty: ${named} or ${usual}` };
}
