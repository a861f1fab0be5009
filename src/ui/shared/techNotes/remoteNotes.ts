import { COLLECT, type Note, STORE } from './note.js';

export const REMOTE_CONNECTION_NOTE: Note = [
  {
    label: { de: 'Verbindung', en: 'Connection' },
    items: [
      {
        de: 'Eine dauerhafte Verbindung je Rechner, `ssh -T -o BatchMode=yes … -- <Host> sh`, unter Windows mit dem OpenSSH-Client aus `System32`. Keys, ssh-agent und `~/.ssh/config` bleiben Sache von ssh, die Prüfung des Host-Keys bleibt an, und Novlet speichert weder Passwort noch Passphrase.',
        en: 'One lasting connection per machine, `ssh -T -o BatchMode=yes … -- <Host> sh`, on Windows with the OpenSSH client from `System32`. Keys, ssh-agent and `~/.ssh/config` stay the business of ssh, the host key check stays on, and Novlet stores neither a password nor a passphrase.',
      },
      {
        de: 'Auf dem Rechner wird nichts installiert. Jede Anfrage ist ein kurzes Shell-Skript (mit `LC_ALL=C`); die Antwort ist mit einer zufälligen Marke gerahmt, in der Größe begrenzt und wird streng geprüft. Der Rechner braucht `sh`, GNU coreutils und find sowie `git`.',
        en: 'Nothing is installed on the machine. Every request is a short shell script (run with `LC_ALL=C`); its answer is framed with a random marker, limited in size and strictly checked. The machine needs `sh`, GNU coreutils and find, and `git`.',
      },
      {
        de: 'Die Anfragen an einen Rechner laufen nacheinander, nie zugleich. Reißt die Verbindung ab, versucht Novlet es nach 5 s, 30 s, 2 min und dann alle 5 min wieder. Eine Pause und der Ruhezustand trennen sie.',
        en: 'The requests to one machine run one after the other, never at the same time. When the connection drops, Novlet tries again after 5 s, 30 s, 2 min and then every 5 min. A pause and sleep disconnect it.',
      },
    ],
  },
  {
    label: STORE,
    items: [
      {
        de: 'Alles landet lokal in `signals.sqlite`, mit denselben Signaltypen wie auf diesem Rechner. Die Spalte `source` enthält die Kennung des Rechners, jede Zeilen-ID beginnt mit `<Kennung>|`, und der Stand der Quellen steht in `kv` unter `remote.<Kennung>.…`.',
        en: 'Everything lands locally in `signals.sqlite`, with the same signal types as on this computer. The column `source` holds the machine’s ID, every row ID starts with `<ID>|`, and the state of the sources is in `kv` under `remote.<ID>.…`.',
      },
      {
        de: '„Rechner entfernen“ mit Löschen entfernt seine Zeilen (`DELETE FROM signals WHERE source = <Kennung>`) und jeden Eintrag unter `remote.<Kennung>.` in `kv`.',
        en: '“Remove machine” with deletion removes its rows (`DELETE FROM signals WHERE source = <ID>`) and every entry under `remote.<ID>.` in `kv`.',
      },
    ],
  },
];

export const REMOTE_GIT_NOTE: Note = [
  {
    label: COLLECT,
    items: [
      {
        de: 'Ein `find … -name .git -prune` je Ordner findet die Repositorys. Alle 60 Sekunden prüft ein `find`, welche Reflogs gewachsen sind; ihre neuen Bytes kommen Base64-kodiert über `tail -c` und `head -c`.',
        en: 'A `find … -name .git -prune` per folder finds the repositories. Every 60 seconds a `find` checks which reflogs have grown; their new bytes arrive Base64-encoded through `tail -c` and `head -c`.',
      },
      {
        de: 'Die Einzelheiten eines Commits liefert `git -C <Arbeitsordner> show …`, jedes Wort für sich in Anführungszeichen. Ausgewertet wird lokal, genau wie bei „Git“ auf diesem Rechner.',
        en: 'The details of a commit come from `git -C <working folder> show …`, with every word quoted on its own. They are evaluated locally, exactly as for “Git” on this computer.',
      },
      {
        de: 'Mit „Verlauf nachladen“ beim ersten Start die letzten 90 Tage, sonst ab dem Hinzufügen des Rechners.',
        en: 'With “Load history” the last 90 days at the first start, otherwise from the moment the machine was added.',
      },
    ],
  },
  {
    label: STORE,
    items: [
      {
        de: '`git.commit`, `git.checkout` und `git.event` wie auf diesem Rechner, mit der Kennung des Rechners in `source`.',
        en: '`git.commit`, `git.checkout` and `git.event` as on this computer, with the machine’s ID in `source`.',
      },
    ],
  },
];

export const REMOTE_CLAUDE_NOTE: Note = [
  {
    label: COLLECT,
    items: [
      {
        de: 'Ein `find` listet bei jedem Durchlauf den Ordner der Protokolle. Die neuen Bytes jeder Datei kommen über `tail -c +N | head -c M | base64 -w0`; `~` ist das `$HOME` des Rechners.',
        en: 'A `find` lists the folder of the transcripts on every run. The new bytes of every file arrive through `tail -c +N | head -c M | base64 -w0`; `~` is the `$HOME` of the machine.',
      },
      {
        de: 'Takt und Auswertung wie bei „Claude Code“ auf diesem Rechner: alle 60 Sekunden, nur angehängte Zeilen, derselbe Name der Session.',
        en: 'Interval and evaluation as for “Claude Code” on this computer: every 60 seconds, only appended lines, the same session name.',
      },
    ],
  },
  {
    label: STORE,
    items: [
      {
        de: '`agent.block` mit der Kennung des Rechners in `source`. Der Stand der Session steht in `kv` unter `remote.<Kennung>.claude.session.<Session-ID>`.',
        en: '`agent.block` with the machine’s ID in `source`. The state of the session is in `kv` under `remote.<ID>.claude.session.<session ID>`.',
      },
    ],
  },
];

export const REMOTE_CODEX_NOTE: Note = [
  {
    label: COLLECT,
    items: [
      {
        de: 'Ein `find` listet bei jedem Durchlauf den Ordner der Sessions. Die neuen Bytes jeder Rollout-Datei kommen über `tail -c +N | head -c M | base64 -w0`; `~` ist das `$HOME` des Rechners.',
        en: 'A `find` lists the sessions folder on every run. The new bytes of every rollout file arrive through `tail -c +N | head -c M | base64 -w0`; `~` is the `$HOME` of the machine.',
      },
      {
        de: 'Takt und Auswertung wie bei „Codex“ auf diesem Rechner: alle 60 Sekunden, nur angehängte Zeilen.',
        en: 'Interval and evaluation as for “Codex” on this computer: every 60 seconds, only appended lines.',
      },
    ],
  },
  {
    label: STORE,
    items: [
      {
        de: '`agent.block` mit `agent: codex` und der Kennung des Rechners in `source`. Der Stand steht in `kv` unter `remote.<Kennung>.codex.…`.',
        en: '`agent.block` with `agent: codex` and the machine’s ID in `source`. The state is in `kv` under `remote.<ID>.codex.…`.',
      },
    ],
  },
];

export const REMOTE_COPILOT_NOTE: Note = [
  {
    label: COLLECT,
    items: [
      {
        de: 'Ein `find` listet bei jedem Durchlauf den Ordner der Sessions. Die neuen Bytes jedes Ereignisprotokolls kommen über `tail -c +N | head -c M | base64 -w0`; `workspace.yaml` wird nur gelesen, wenn sich Größe oder Änderungszeit geändert haben. `~` ist das `$HOME` des Rechners.',
        en: 'A `find` lists the sessions folder on every run. The new bytes of every event log arrive through `tail -c +N | head -c M | base64 -w0`; `workspace.yaml` is read only when its size or modification time changed. `~` is the `$HOME` of the machine.',
      },
      {
        de: 'Takt und Auswertung wie bei „Copilot“ auf diesem Rechner: alle 60 Sekunden, nur angehängte Zeilen.',
        en: 'Interval and evaluation as for “Copilot” on this computer: every 60 seconds, only appended lines.',
      },
    ],
  },
  {
    label: STORE,
    items: [
      {
        de: '`agent.block` mit `agent: copilot` und der Kennung des Rechners in `source`. Der Stand steht in `kv` unter `remote.<Kennung>.copilot.…`.',
        en: '`agent.block` with `agent: copilot` and the machine’s ID in `source`. The state is in `kv` under `remote.<ID>.copilot.…`.',
      },
    ],
  },
];

export const REMOTE_SESSIONS_NOTE: Note = [
  {
    label: COLLECT,
    items: [
      {
        de: 'Alle 5 Minuten ein Skript: `id -un` und `date`, dann `last --time-format iso -w` (wtmp) oder `wtmpdb last`, und `who` für die Sitzungen, die noch laufen.',
        en: 'Every 5 minutes one script: `id -un` and `date`, then `last --time-format iso -w` (wtmp) or `wtmpdb last`, and `who` for the sessions still running.',
      },
      {
        de: 'Es bleiben nur deine eigenen Sitzungen mit einem Pseudo-Terminal (`pts/N`) und einer Herkunftsadresse. Die Konsole, `tmux`, `screen` und Verbindungen ohne Terminal (die von Novlet, git, scp, VS Code Remote-SSH) entfallen. Höchstens 90 Tage zurück.',
        en: 'Only your own sessions with a pseudo terminal (`pts/N`) and a source address remain. The console, `tmux`, `screen` and connections without a terminal (Novlet’s own, git, scp, VS Code Remote-SSH) are dropped. At most 90 days back.',
      },
    ],
  },
  {
    label: STORE,
    items: [
      {
        de: 'Tabelle `signals`, `type` `ssh.session`, ein Intervall je Anmeldung, ID `ssh-session:<SHA-1 von Benutzer und Terminal>:<Anmeldung>`.',
        en: 'Table `signals`, `type` `ssh.session`, one interval per login, ID `ssh-session:<SHA-1 of user and terminal>:<login>`.',
      },
      {
        de: '`data`: `user`, `tty`, `from` (die Herkunftsadresse), `via` (`last`, `wtmpdb` oder `who`) und `endReason`. Die Zeiten folgen der Uhr des Rechners. Die API entfernt `from`, bevor sie etwas herausgibt.',
        en: '`data`: `user`, `tty`, `from` (the source address), `via` (`last`, `wtmpdb` or `who`) and `endReason`. The times follow the clock of the machine. The API removes `from` before it hands anything out.',
      },
    ],
  },
];

export const REMOTE_FILES_NOTE: Note = [
  {
    label: COLLECT,
    items: [
      {
        de: 'Keine laufende Beobachtung: alle 60 Sekunden ein `find -newermt @<Zeit>` je Ordner seit dem letzten Durchlauf (mit 5 s Überlappung, nach der Uhr des Rechners), höchstens 5000 Einträge. Gelöschte Dateien sieht find nicht.',
        en: 'No watcher: every 60 seconds one `find -newermt @<time>` per folder since the last run (with 5 s of overlap, by the clock of the machine), at most 5000 entries. find does not see deleted files.',
      },
      {
        de: 'Ausschlussmuster der Form `**/name/**` schneidet schon find ab, die übrigen prüft Novlet. Zusammenfassen und Sammelzeile wie bei „Dateien“ auf diesem Rechner.',
        en: 'find itself cuts off exclude patterns of the form `**/name/**`; Novlet checks the others. Grouping and the summary row as for “Files” on this computer.',
      },
    ],
  },
  {
    label: STORE,
    items: [
      {
        de: '`file.changed` wie auf diesem Rechner, mit der Kennung des Rechners in `source`. Der Stand der Abfrage steht in `kv` unter `remote.<Kennung>.files.state`.',
        en: '`file.changed` as on this computer, with the machine’s ID in `source`. The state of the query is in `kv` under `remote.<ID>.files.state`.',
      },
    ],
  },
];
