import type { RemoteAgentFolders, RemoteCheck } from '../../../shared/bridge/remote.js';
import { type BilingualText, numberFormat, t } from '../../../shared/i18n/texts.js';
import type { ConnectionFailure } from '../connection.js';
import { CLOCK_SKEW_WARN_MS } from '../scripts/remoteClock.js';
import { type ProbeResult, probedFolders } from './probe.js';

const LABELS = {
  connection: { de: 'Verbindung und Anmeldung', en: 'Connection and login' },
  hostKey: { de: 'Host-Key', en: 'Host key' },
  git: 'Git',
  find: 'GNU find',
  tools: 'GNU coreutils',
  sessions: { de: 'Anmeldesitzungen', en: 'Login sessions' },
  claude: 'Claude Code',
  codex: 'Codex',
  copilot: 'Copilot',
  clock: { de: 'Uhrzeit', en: 'Clock' },
} as const;

/** What the connection test tells of a machine that answered. */
export function probeChecklist(
  probe: ProbeResult,
  skewMs: number | undefined,
  folders: RemoteAgentFolders,
): RemoteCheck[] {
  const { claude, codex, copilot } = probedFolders(folders);
  return [
    loginCheck(probe),
    // The client would have refused an unknown one.
    check('hostKey', 'ok', { de: 'Bekannt.', en: 'Known.' }),
    gitCheck(probe),
    findCheck(probe),
    toolsCheck(probe),
    sessionsCheck(probe),
    agentCheck('claude', claude, probe.claudeDirExists, probe.claudeSessions),
    agentCheck('codex', codex, probe.codexDirExists, probe.codexSessions),
    agentCheck('copilot', copilot, probe.copilotDirExists, probe.copilotSessions),
    clockCheck(skewMs),
  ];
}

export function connectionFailureChecklist({ kind, message, hint }: ConnectionFailure): RemoteCheck[] {
  const text = hint ? `${message} ${hint}` : message;
  if (kind !== 'hostKey') return [check('connection', 'error', text)];
  return [check('connection', 'error', { de: 'Nicht geprüft.', en: 'Not checked.' }), check('hostKey', 'error', text)];
}

function check(id: keyof typeof LABELS, status: RemoteCheck['status'], message: string | BilingualText): RemoteCheck {
  const spoken = (text: string | BilingualText) => (typeof text === 'string' ? text : t(text));
  return { id, status, label: spoken(LABELS[id]), message: spoken(message) };
}

function loginCheck({ user, uname, home }: ProbeResult): RemoteCheck {
  const who = user === '' ? '' : `${user}@`;
  return check('connection', 'ok', {
    de: `Angemeldet als ${who}${uname || 'unbekanntes System'}, Home ${home || '(unbekannt)'}.`,
    en: `Logged in as ${who}${uname || 'unknown system'}, home ${home || '(unknown)'}.`,
  });
}

function gitCheck({ gitVersion, gitEmail }: ProbeResult): RemoteCheck {
  if (gitVersion === '') {
    return check('git', 'error', {
      de: 'git ist nicht installiert: keine Commits.',
      en: 'git is not installed: no commits.',
    });
  }
  const author =
    gitEmail === ''
      ? { de: 'keine globale user.email gesetzt', en: 'no global user.email set' }
      : { de: `Autor ${gitEmail}`, en: `author ${gitEmail}` };
  return check('git', 'ok', `${gitVersion}, ${t(author)}.`);
}

function findCheck({ gnuFind, findVersion }: ProbeResult): RemoteCheck {
  if (gnuFind) return check('find', 'ok', findVersion);
  return check('find', 'error', {
    de: 'find ist nicht GNU findutils (z. B. BusyBox): Claude-, Codex- und Copilot-Sitzungen, Git und Dateien können nicht gelesen werden. findutils installieren.',
    en: 'find is not GNU findutils (e.g. BusyBox): Claude, Codex and Copilot sessions, Git and files cannot be read. Install findutils.',
  });
}

function toolsCheck({ base64, headZ }: ProbeResult): RemoteCheck {
  const missing = [...(base64 ? [] : ['base64 -w0']), ...(headZ ? [] : ['head -z'])].join(', ');
  if (missing === '')
    return check('tools', 'ok', { de: 'base64 und head verfügbar.', en: 'base64 and head available.' });
  return check('tools', 'error', {
    de: `Nicht verfügbar: ${missing}. GNU coreutils installieren.`,
    en: `Not available: ${missing}. Install GNU coreutils.`,
  });
}

function sessionsCheck({ last, wtmpdb, who }: ProbeResult): RemoteCheck {
  if (last === '' && wtmpdb === '') {
    return check('sessions', 'warn', {
      de: 'Weder last noch wtmpdb vorhanden: keine SSH-Sitzungen.',
      en: 'Neither last nor wtmpdb available: no SSH sessions.',
    });
  }
  const tool = last === '' ? 'wtmpdb' : 'last';
  return check('sessions', 'ok', {
    de: `${tool} verfügbar${who === '' ? '' : ', who für offene Sitzungen'}.`,
    en: `${tool} available${who === '' ? '' : ', who for open sessions'}.`,
  });
}

function agentCheck(
  id: 'claude' | 'codex' | 'copilot',
  folder: string,
  exists: boolean,
  count: number | null,
): RemoteCheck {
  if (!exists) {
    return check(id, 'warn', {
      de: `Kein Ordner ${folder}: noch keine ${LABELS[id].replace(' ', '-')}-Sitzungen auf diesem Rechner.`,
      en: `No folder ${folder}: no ${LABELS[id]} sessions on this machine yet.`,
    });
  }
  if (count === null) return check(id, 'ok', { de: 'Ordner vorhanden.', en: 'Folder exists.' });
  return check(id, 'ok', {
    de: `${count} ${count === 1 ? 'Sitzung' : 'Sitzungen'} gefunden.`,
    en: `${count} ${count === 1 ? 'session' : 'sessions'} found.`,
  });
}

function clockCheck(skewMs: number | undefined): RemoteCheck {
  if (skewMs === undefined) {
    return check('clock', 'warn', {
      de: 'Die Uhrzeit konnte nicht gelesen werden.',
      en: 'The time could not be read.',
    });
  }
  const offsetMs = Math.abs(skewMs);
  const digits = offsetMs < 10_000 ? 1 : 0;
  const seconds = numberFormat({ minimumFractionDigits: digits, maximumFractionDigits: digits }).format(
    offsetMs / 1000,
  );
  if (offsetMs < CLOCK_SKEW_WARN_MS) {
    return check('clock', 'ok', { de: `Abweichung ${seconds} s.`, en: `Offset ${seconds} s.` });
  }
  return check('clock', 'warn', {
    de: `Die Uhr geht ${seconds} s ${skewMs > 0 ? 'vor' : 'nach'}: Zeiten werden verschoben angezeigt. NTP prüfen.`,
    en: `The clock is ${seconds} s ${skewMs > 0 ? 'ahead' : 'behind'}: times are shown shifted. Check NTP.`,
  });
}
