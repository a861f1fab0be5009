import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../shared/base/time.js';
import {
  dayKeyToStartMs,
  formatDayMonthDigits,
  shiftDayKey,
  textTable,
  weekdayName,
} from '../../../shared/i18n/formatters.js';
import { getLanguage, type Language, t } from '../../../shared/i18n/texts.js';
import type {
  ActivityLabel,
  BoardBackgroundTask,
  BoardProvider,
  BoardTask,
  ToolVerb,
} from '../../../shared/taskboard/board.js';
import { boardState, lastActivity, type RestingGroup, type RowKind } from '../../../shared/taskboard/boardModel.js';
import { AGENT_TRACK_LABELS } from '../../shared/agentTracks.js';

// What the list and the pane both say, so that a state reads the same in either. "Mine" is the user's turn.

/** Claude Code ends its background tasks when it closes, and records no end for them. */
const BACKGROUND_STALE_MS = 12 * HOUR_MS;

export const GROUP_LABELS = textTable<RestingGroup | 'done'>({
  done: { de: 'Erledigt', en: 'Done' },
  today: { de: 'Heute', en: 'Today' },
  week: { de: 'Diese Woche', en: 'This week' },
  older: { de: 'Älter', en: 'Older' },
  dismissed: { de: 'Ausgeblendet', en: 'Dismissed' },
});

export const ACTIVITY_LABELS = textTable<ActivityLabel>({
  ask: { de: 'Stellt eine Frage', en: 'Asking a question' },
  command: { de: 'Führt einen Befehl aus', en: 'Running a command' },
  edit: { de: 'Bearbeitet Dateien', en: 'Editing files' },
  read: { de: 'Liest oder durchsucht Dateien', en: 'Reading or searching files' },
  app: { de: 'Arbeitet mit einer App oder Webseite', en: 'Working with an app or web page' },
  mcp: { de: 'Nutzt ein MCP-Werkzeug', en: 'Using an MCP tool' },
  delegate: { de: 'Übergibt an einen Subagenten', en: 'Delegating to a subagent' },
  wait: { de: 'Wartet auf Fortschritt', en: 'Waiting for progress' },
  research: { de: 'Recherchiert', en: 'Researching' },
  image: { de: 'Erzeugt ein Bild', en: 'Generating an image' },
  tool: { de: 'Nutzt ein Werkzeug', en: 'Using a tool' },
  request: { de: 'Neue Anfrage, der Agent arbeitet daran', en: 'New request, the agent is working on it' },
  started: { de: 'Neuer Durchlauf gestartet', en: 'New turn started' },
  toolDone: { de: 'Werkzeugschritt beendet', en: 'Tool step finished' },
  finishing: { de: 'Schließt die Antwort ab', en: 'Finishing the answer' },
  finished: { de: 'Durchlauf beendet', en: 'Turn finished' },
  interrupted: { de: 'Durchlauf unterbrochen', en: 'Turn interrupted' },
  cutOff: { de: 'Durch Beenden der App unterbrochen', en: 'Cut off when the app was closed' },
  waiting: { de: 'Wartet auf eine Aufgabe im Hintergrund', en: 'Waiting for a task in the background' },
  unanswered: { de: 'Nachricht nie beantwortet', en: 'Message never answered' },
  approval: { de: 'Wartet auf die Freigabe des Plans', en: 'Waiting for the plan to be approved' },
});

export const VERB_LABELS = textTable<ToolVerb>({
  read: { de: 'liest', en: 'read' },
  edit: { de: 'ändert', en: 'edit' },
  search: { de: 'sucht', en: 'search' },
  write: { de: 'schreibt', en: 'write' },
  run: { de: 'führt aus', en: 'run' },
});

export const BACKGROUND_KINDS = textTable<BoardBackgroundTask['kind']>({
  agent: { de: 'Subagent', en: 'Subagent' },
  command: { de: 'Befehl', en: 'Command' },
});

export const BACKGROUND_STALE = {
  de: 'Die Sitzung ist seit über 12 Stunden still. Ob das noch läuft, ist unklar: Wird Claude Code beendet, enden auch seine Hintergrundaufgaben, ohne dass das in der Sitzung steht.',
  en: 'The session has been silent for over 12 hours. Whether this still runs is unclear: when Claude Code closes, its background tasks end without the session saying so.',
};

export const LAST_KNOWN = {
  de: 'Die Datei dieser Sitzung kann gerade nicht gelesen werden, etwa weil ein Virenscanner sie sperrt. Angezeigt ist ihr letzter bekannter Stand.',
  en: 'The file of this session cannot be read just now, for example because a virus scanner locks it. What is shown is its last known state.',
};

export function providerName(provider: BoardProvider): string {
  return AGENT_TRACK_LABELS[provider];
}

export function kindLabel(kind: RowKind, mine: boolean): string {
  switch (kind) {
    case 'asks':
      return t(mine ? { de: 'Fragt dich', en: 'Asks you' } : { de: 'Frage offen', en: 'Question open' });
    case 'working':
      return t({ de: 'Arbeitet', en: 'Working' });
    case 'result':
      return mine ? t({ de: 'Hat geantwortet', en: 'Answered' }) : GROUP_LABELS.done;
    case 'interrupted':
      return t({ de: 'Abgebrochen', en: 'Interrupted' });
    case 'cutOff':
      return t({ de: 'Unterbrochen', en: 'Cut off' });
    case 'quiet':
      return t({ de: 'Verstummt', en: 'Gone quiet' });
  }
}

export function rowLabel(task: BoardTask, kind: RowKind, mine: boolean): string {
  if (kind === 'working' && task.waiting) return t({ de: 'Wartet', en: 'Waiting' });
  if (kind === 'cutOff' && task.now.label === 'unanswered') return t({ de: 'Unbeantwortet', en: 'Unanswered' });
  return kindLabel(kind, mine);
}

/** Empty where the word says it all. */
export function kindHint(kind: RowKind, mine: boolean, name: string): string {
  switch (kind) {
    case 'asks':
      return mine
        ? t({ de: `${name} wartet auf deine Antwort.`, en: `${name} is waiting for your answer.` })
        : t({
            de: 'Du hast die Frage beiseitegelegt. Beantwortet ist sie nicht.',
            en: 'You set the question aside. It has not been answered.',
          });
    case 'working':
      return '';
    case 'result':
      return mine
        ? t({
            de: `${name} ist fertig. Die Antwort hast du noch nicht gesehen.`,
            en: `${name} has finished. You have not seen the answer yet.`,
          })
        : '';
    case 'interrupted':
      return t({ de: `Gestoppt, bevor ${name} fertig war.`, en: `Stopped before ${name} had finished.` });
    case 'cutOff':
      return t({
        de: `${name} wurde beendet, bevor es fertig war. Öffne die Sitzung und schreib „mach weiter“.`,
        en: `${name} was closed before it had finished. Open the session and write “go on”.`,
      });
    case 'quiet':
      return t({
        de: 'Kein Abschluss und seit mindestens 5 Minuten keine Aktivität.',
        en: 'No end, and no activity for at least 5 minutes.',
      });
  }
}

export function rowHint({ provider, waiting, now }: BoardTask, kind: RowKind, mine: boolean): string {
  const name = providerName(provider);
  if (kind === 'working' && waiting) {
    return t({
      de: `${name} wartet auf eine eigene Aufgabe im Hintergrund: „${waiting.step}“.`,
      en: `${name} is waiting for a task of its own in the background: “${waiting.step}”.`,
    });
  }
  if (kind === 'cutOff' && now.label === 'unanswered') {
    return t({
      de: `Deine letzte Nachricht wurde nie beantwortet: ${name} wurde beendet, bevor es anfing. Öffne die Sitzung und schick sie noch einmal.`,
      en: `Your last message was never answered: ${name} was closed before it began. Open the session and send it again.`,
    });
  }
  return kind === 'asks' && mine && now.label === 'approval' ? approvalText(provider) : kindHint(kind, mine, name);
}

/** Claude asks for the go-ahead of its plan, Codex for a command outside its sandbox. */
export function approvalText(provider: BoardProvider): string {
  const name = providerName(provider);
  return provider === 'codex'
    ? t({
        de: `${name} wartet auf deine Freigabe für einen Befehl.`,
        en: `${name} is waiting for you to approve a command.`,
      })
    : t({ de: `${name} wartet auf die Freigabe des Plans.`, en: `${name} is waiting for you to approve the plan.` });
}

export function asksText(provider: BoardProvider, question: string): string {
  const name = providerName(provider);
  return t({ de: `${name} fragt: „${question}“`, en: `${name} asks: “${question}”` });
}

/** The name and the effect of the tick that sets the mark, or of the one that takes it off. */
export function markText(task: BoardTask, seen: boolean): { readonly label: string; readonly detail: string } {
  const { done } = GROUP_LABELS;
  if (!seen) {
    return {
      label: t({ de: 'Als nicht erledigt markieren', en: 'Mark as not done' }),
      detail: t({ de: 'Die Sitzung kommt zurück nach oben zu ihrem Tag.', en: 'The session goes back up to its day.' }),
    };
  }
  if (boardState(task) === 'needs') {
    return {
      label: t({ de: 'Frage beiseitelegen', en: 'Set the question aside' }),
      detail: t({
        de: `Die Sitzung rutscht nach unten zu „${done}“ und kommt zurück, sobald sich in ihr etwas tut.`,
        en: `The session moves down to “${done}” and comes back as soon as anything happens in it.`,
      }),
    };
  }
  return {
    label: t({ de: 'Als erledigt markieren', en: 'Mark as done' }),
    detail: t({
      de: `Die Sitzung rutscht nach unten zu „${done}“ und kommt mit der nächsten Antwort zurück.`,
      en: `The session moves down to “${done}” and comes back with the next answer.`,
    }),
  };
}

export function openLabel(provider: BoardProvider): string {
  return t({ de: `In ${providerName(provider)} öffnen`, en: `Open in ${providerName(provider)}` });
}

export function notOpenable(provider: BoardProvider): string {
  return provider === 'claude'
    ? t({
        de: 'Claude Desktop kennt diese Sitzung nicht, etwa weil sie im Terminal läuft. Öffnen lässt sie sich nur dort.',
        en: 'Claude Desktop does not know this session, for example because it runs in a terminal. It can only be opened there.',
      })
    : t({
        de: 'Codex kennt diese Sitzung nicht. Öffnen lässt sie sich nur dort, wo sie läuft.',
        en: 'Codex does not know this session. It can only be opened where it runs.',
      });
}

export function titleOf({ title }: BoardTask): string {
  return title.trim() === '' ? t({ de: 'Sitzung ohne Titel', en: 'Untitled session' }) : title;
}

export function projectOf({ project }: BoardTask): string {
  return project || t({ de: 'Kein Projekt', en: 'No project' });
}

export function descriptionOf({ description }: BoardBackgroundTask): string {
  return description || t({ de: 'ohne Beschreibung', en: 'no description' });
}

export function backgroundStale(task: BoardTask, nowMs: number): boolean {
  return nowMs - lastActivity(task) > BACKGROUND_STALE_MS;
}

const relativeFormats: Partial<Record<Language, Intl.RelativeTimeFormat>> = {};

export function formatRelative(atMs: number, nowMs: number): string {
  if (atMs <= 0) return '–';
  const ageMs = nowMs - atMs;
  if (ageMs < MINUTE_MS) return t({ de: 'gerade eben', en: 'just now' });
  const language = getLanguage();
  relativeFormats[language] ??= new Intl.RelativeTimeFormat(language, { numeric: 'always', style: 'short' });
  const format = relativeFormats[language];
  if (ageMs < HOUR_MS) return format.format(-Math.floor(ageMs / MINUTE_MS), 'minute');
  if (ageMs < DAY_MS) return format.format(-Math.floor(ageMs / HOUR_MS), 'hour');
  return format.format(-Math.floor(ageMs / DAY_MS), 'day');
}

export function dayName(dayKey: string, todayKey: string): string {
  if (dayKey === todayKey) return GROUP_LABELS.today;
  if (dayKey === shiftDayKey(todayKey, -1)) return t({ de: 'Gestern', en: 'Yesterday' });
  const startMs = dayKeyToStartMs(dayKey);
  return startMs === null
    ? dayKey
    : `${weekdayName(new Date(startMs).getDay(), 'short')} ${formatDayMonthDigits(startMs)}`;
}
