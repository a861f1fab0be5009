import { COLLECT, type Note, STORE } from './note.js';

export const CLAUDE_NOTE: Note = [
  {
    label: COLLECT,
    items: [
      {
        de: 'Novlet liest die Protokolle, die Claude Code selbst schreibt: `<Ordner>/<Kürzel des Arbeitsordners>/<Session-ID>.jsonl` samt denen unter `subagents/`. An Claude Code wird nichts angehängt und nichts geändert.',
        en: 'Novlet reads the transcripts that Claude Code writes itself: `<folder>/<working folder slug>/<session ID>.jsonl` together with those below `subagents/`. Nothing is attached to Claude Code or changed in it.',
      },
      {
        de: 'Alle 60 Sekunden. Eine Datei mit unveränderter Größe und Änderungszeit wird nicht geöffnet, sonst werden nur die neu angehängten Zeilen gelesen. Eine Prüfsumme über die ersten 256 Bytes erkennt eine ersetzte Datei.',
        en: 'Every 60 seconds. A file whose size and modification time did not change is not opened; otherwise only the newly appended lines are read. A checksum over the first 256 bytes recognises a replaced file.',
      },
      {
        de: 'Von jeder Zeile: Zeit, Arbeitsordner, Modell und Tokenzahlen (Eingabe, Ausgabe, Cache lesen, Cache schreiben). Vom Text nur der Titel, den Claude Code der Session gibt, und der Anfang des ersten echten Prompts, höchstens 200 Zeichen; mit „Nur der Arbeitsbereich“ gar keiner.',
        en: 'Of every line: time, working folder, model and token counts (input, output, cache read, cache write). Of text only the title that Claude Code gives the session and the start of the first real prompt, at most 200 characters; with “Workspace only” none at all.',
      },
      {
        de: 'Nachrichten, die weniger als die Block-Pause (`claude.blockGapMinutes`) auseinanderliegen, bilden einen Block. Kosten werden aus den Tokens und einer Tabelle der Listenpreise berechnet und nie gespeichert.',
        en: 'Messages less than the block break (`claude.blockGapMinutes`) apart form one block. Costs are computed from the tokens and a table of list prices, and never stored.',
      },
    ],
  },
  {
    label: STORE,
    items: [
      {
        de: 'Tabelle `signals`, `type` `agent.block`, ein Intervall je Block, ID `agent-block:<SHA-1 der Session-ID>:<Beginn>`. `data`: `agent: claude-code`, `sessionId`, `project` (der Arbeitsordner), `title`, `promptCount`.',
        en: 'Table `signals`, `type` `agent.block`, one interval per block, ID `agent-block:<SHA-1 of the session ID>:<begin>`. `data`: `agent: claude-code`, `sessionId`, `project` (the working folder), `title`, `promptCount`.',
      },
      {
        de: 'Tabelle `kv`: der Stand jeder Session unter `claude.session.<ID>` (Titel, Zeiten der Nachrichten und Prompts, Tokens je Modell und Stunde) und die Leseposition jeder Datei unter `claude.tail.<Pfad>`.',
        en: 'Table `kv`: the state of every session under `claude.session.<ID>` (title, times of messages and prompts, tokens per model and hour) and the read position of every file under `claude.tail.<path>`.',
      },
    ],
  },
];

export const CODEX_NOTE: Note = [
  {
    label: COLLECT,
    items: [
      {
        de: 'Novlet liest die Rollout-Dateien von Codex, `<Ordner>/JJJJ/MM/TT/rollout-<Zeit>-<Session-ID>.jsonl`, nicht aber `archived_sessions`.',
        en: 'Novlet reads the rollout files of Codex, `<folder>/YYYY/MM/DD/rollout-<time>-<session ID>.jsonl`, but not `archived_sessions`.',
      },
      {
        de: 'Wie bei Claude Code alle 60 Sekunden und nur die angehängten Zeilen: der Beginn der Session (Arbeitsordner, Modell), die Zeiten der Antworten, nicht ihr Text, der erste Prompt für den Namen und die Tokenzahlen.',
        en: 'As for Claude Code every 60 seconds and only the appended lines: the start of the session (working folder, model), the times of the answers but not their text, the first prompt for the name, and the token counts.',
      },
    ],
  },
  {
    label: STORE,
    items: [
      {
        de: '`agent.block` mit `agent: codex`, ID `agent-block:codex:<SHA-1 der Session-ID>:<Beginn>`, sonst die Felder von Claude Code.',
        en: '`agent.block` with `agent: codex`, ID `agent-block:codex:<SHA-1 of the session ID>:<begin>`, otherwise the fields of Claude Code.',
      },
      {
        de: 'Tabelle `kv`: `codex.session.<ID>`, der Lesestand jeder Datei unter `codex.file.<Pfad>` und die Leseposition unter `codex.tail.<Pfad>`.',
        en: 'Table `kv`: `codex.session.<ID>`, the read state of each file under `codex.file.<path>` and the read position under `codex.tail.<path>`.',
      },
    ],
  },
];

export const COPILOT_NOTE: Note = [
  {
    label: COLLECT,
    items: [
      {
        de: 'Novlet liest die Ereignisprotokolle des Copilot-Agenten, `<Ordner>/<Session-ID>/events.jsonl`, die die Copilot-CLI, die Copilot-App und die Agent-Sessions von VS Code schreiben. Aus `workspace.yaml` daneben nur `name` (der Name der Session) und `client_name` (welcher Client).',
        en: 'Novlet reads the event logs of the Copilot agent, `<folder>/<session ID>/events.jsonl`, which the Copilot CLI, the Copilot app and the agent sessions of VS Code write. Of `workspace.yaml` beside it only `name` (the session’s name) and `client_name` (which client).',
      },
      {
        de: 'Wie bei Claude Code alle 60 Sekunden und nur die angehängten Zeilen: der Arbeitsordner, die Zeiten der Prompts und der Arbeit des Agenten, nicht ihr Text, der erste Prompt für den Namen und je Modellaufruf die Tokenzahlen und die AI Credits (`session.usage_record`).',
        en: 'As for Claude Code every 60 seconds and only the appended lines: the working folder, the times of the prompts and of the agent’s work but not their text, the first prompt for the name, and per model call the token counts and the AI Credits (`session.usage_record`).',
      },
    ],
  },
  {
    label: STORE,
    items: [
      {
        de: '`agent.block` mit `agent: copilot`, ID `agent-block:copilot:<SHA-1 der Session-ID>:<Beginn>`, sonst die Felder von Claude Code.',
        en: '`agent.block` with `agent: copilot`, ID `agent-block:copilot:<SHA-1 of the session ID>:<begin>`, otherwise the fields of Claude Code.',
      },
      {
        de: 'Tabelle `kv`: `copilot.session.<ID>` (Tokens je Modell unter `copilot/<Modell>`, die Credits als `nanoAiu`), der Lesestand jeder Datei unter `copilot.file.<Pfad>` und die Leseposition unter `copilot.tail.<Pfad>`.',
        en: 'Table `kv`: `copilot.session.<ID>` (tokens per model under `copilot/<model>`, the credits as `nanoAiu`), the read state of each file under `copilot.file.<path>` and the read position under `copilot.tail.<path>`.',
      },
    ],
  },
];

export const GIT_NOTE: Note = [
  {
    label: COLLECT,
    items: [
      {
        de: 'Unter den Ordnern sucht Novlet bis zur Suchtiefe (`git.maxDepth`) nach `.git`, auch nach Worktrees mit einer `gitdir:`-Datei, und überspringt dabei `node_modules`, `bin`, `obj`, `dist` und `.angular`. Die Suche wiederholt sich einmal in der Stunde.',
        en: 'Below the folders Novlet looks for `.git` down to the search depth (`git.maxDepth`), worktrees with a `gitdir:` file included, and skips `node_modules`, `bin`, `obj`, `dist` and `.angular`. The search runs again once an hour.',
      },
      {
        de: 'Alle 60 Sekunden wird das Reflog `.git/logs/HEAD` jedes Repositorys gelesen, nur wenn es gewachsen ist und nur die neuen Zeilen. Daraus kommen Branchwechsel (`checkout: moving from … to …`) und neue Commits.',
        en: 'Every 60 seconds the reflog `.git/logs/HEAD` of every repository is read, only when it has grown and only the new lines. Branch switches (`checkout: moving from … to …`) and new commits come from there.',
      },
      {
        de: 'Die Einzelheiten eines Commits liefert `git show --numstat`, ohne Shell gestartet: Betreff, Autor und die geänderten Dateien mit ihren hinzugefügten und gelöschten Zeilen. Beim ersten Mal wird das ganze Reflog des Arbeitsordners gelesen, und seine Commits der letzten 90 Tage werden übernommen (der Standard von `git.backfillDays`). Ein Commit gehört zu dem Arbeitsordner, in dem er entstand, nie zu einem anderen Worktree desselben Repositorys; ein Fast-Forward (Merge oder Pull) ist kein eigener Commit.',
        en: 'The details of a commit come from `git show --numstat`, run without a shell: subject, author, and the changed files with their added and deleted lines. The first time, the whole reflog of the working folder is read and its commits of the last 90 days are taken over (the default of `git.backfillDays`). A commit belongs to the working folder where it was made, never to another worktree of the same repository; a fast-forward (merge or pull) is no commit of its own.',
      },
      {
        de: 'Auch die Reflogs des Stash (`logs/refs/stash`) und der Remote-Branches (`logs/refs/remotes/…`) werden gelesen. Erkannt werden Merge, Pull, Rebase, Reset, Cherry-Pick, Stash und Push.',
        en: 'The reflogs of the stash (`logs/refs/stash`) and of the remote branches (`logs/refs/remotes/…`) are read too. Merge, pull, rebase, reset, cherry-pick, stash and push are recognised.',
      },
      {
        de: 'Ohne eingetragene Adressen (`git.authorEmails`) gilt die `user.email` des jeweiligen Repositorys. Commits anderer Autoren werden nicht gespeichert.',
        en: 'Without addresses entered (`git.authorEmails`), the `user.email` of each repository applies. Commits of other authors are not stored.',
      },
    ],
  },
  {
    label: STORE,
    items: [
      {
        de: '`git.commit`: ein Zeitpunkt (das Autorendatum). `data`: `Id` (der SHA), `ChangeSetComment` (der Betreff), `Committer` (`Name <E-Mail>` des Autors), `Changes`, `insertions`, `deletions`, `folders` (bis zu drei Ordner, relativ zum Arbeitsordner), `ArtifactUri` (der Arbeitsordner), `branch`.',
        en: '`git.commit`: a point in time (the author date). `data`: `Id` (the SHA), `ChangeSetComment` (the subject), `Committer` (`Name <e-mail>` of the author), `Changes`, `insertions`, `deletions`, `folders` (up to three folders, relative to the working folder), `ArtifactUri` (the working folder), `branch`.',
      },
      {
        de: '`git.checkout`: ein Zeitpunkt. `data`: `from`, `to`, `ArtifactUri`.',
        en: '`git.checkout`: a point in time. `data`: `from`, `to`, `ArtifactUri`.',
      },
      {
        de: '`git.event`: ein Zeitpunkt. `data`: `kind` (Merge, Pull, Rebase, Reset, Cherry-Pick, Stash oder Push), `ref`, `detail`, `ArtifactUri`.',
        en: '`git.event`: a point in time. `data`: `kind` (merge, pull, rebase, reset, cherry-pick, stash or push), `ref`, `detail`, `ArtifactUri`.',
      },
      {
        de: 'Tabelle `kv`: je Repository `git.repo.<SHA-1 des Arbeitsordners>` und die Leseposition im Reflog unter `git.reflog.<Pfad>`. Diffs und Dateiinhalte liest Novlet nie.',
        en: 'Table `kv`: per repository `git.repo.<SHA-1 of the working folder>`, and the read position in the reflog under `git.reflog.<path>`. Novlet never reads diffs or file contents.',
      },
    ],
  },
];
