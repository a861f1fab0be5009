import { type Note, STORE } from './note.js';

export const GENERAL_NOTE: Note = [
  {
    label: { de: 'Speicherort', en: 'Location' },
    items: [
      {
        de: 'Der Ordner der Benutzerdaten heißt `orvane-novlet` (in der Entwicklung mit `-dev` am Ende) und liegt unter Windows in `%APPDATA%`, unter macOS in `~/Library/Application Support/`, unter Linux in `~/.config/`. Er enthält `signals.sqlite`, `config.json`, `tokens.json`, `backups/`, `tracker.log` und in `browser/` das Profil, mit dem der Browser dieses Fenster zeigt; bei einem Browser aus einem Snap liegt es in `~/snap/<Browser>/common/`.',
        en: 'The user data folder is named `orvane-novlet` (with `-dev` appended while developing) and lies in `%APPDATA%` on Windows, in `~/Library/Application Support/` on macOS, in `~/.config/` on Linux. It holds `signals.sqlite`, `config.json`, `tokens.json`, `backups/`, `tracker.log`, and in `browser/` the profile with which the browser shows this window; that of a browser from a snap lies in `~/snap/<browser>/common/`.',
      },
      {
        de: '`config.json` wird atomar geschrieben (erst eine temporäre Datei, dann umbenannt). Eine ungültige Datei wird als `config.invalid-<Zeit>.json` beiseitegelegt, und es gelten die Standardwerte.',
        en: '`config.json` is written atomically (a temporary file, then a rename). An invalid file is set aside as `config.invalid-<time>.json`, and the defaults apply.',
      },
    ],
  },
  {
    label: { de: 'Datenbank', en: 'Database' },
    items: [
      {
        de: 'SQLite im WAL-Modus. Tabelle `signals` mit `id`, `type`, `begin_ms`, `end_ms`, `data` (JSON) und `source` (`local` oder die Kennung eines anderen Rechners). Alle Zeiten sind UTC-Millisekunden; ein Zeitpunkt hat kein `end_ms`.',
        en: 'SQLite in WAL mode. Table `signals` with `id`, `type`, `begin_ms`, `end_ms`, `data` (JSON) and `source` (`local` or the ID of a remote machine). All times are UTC milliseconds; a point in time has no `end_ms`.',
      },
      {
        de: 'Tabelle `kv` für den Stand der Quellen: Lesepositionen in Dateien, Sessions, Repositorys.',
        en: 'Table `kv` for the state of the sources: read positions in files, sessions, repositories.',
      },
    ],
  },
  {
    label: { de: 'Aufbewahrung', en: 'Retention' },
    items: [
      {
        de: 'Beim Start und dann alle 24 Stunden löscht Novlet die Signale, deren Ende länger zurückliegt als die Aufbewahrung (`retentionDays`), und aus `kv` die Sessions von Claude Code, Codex und Copilot ohne Aktivität seither sowie die Lesepositionen gelöschter Protokolle. Das Speichern einer kürzeren Aufbewahrung löscht noch nichts. Jeden Tag entsteht eine geprüfte Sicherung `backups/signals-JJJJ-MM-TT.sqlite`; die letzten sieben bleiben.',
        en: 'At the start and then every 24 hours Novlet deletes the signals that ended longer ago than the retention (`retentionDays`), and from `kv` the sessions of Claude Code, Codex and Copilot without activity since then and the read positions of deleted logs. Saving a shorter retention deletes nothing yet. Every day a verified backup `backups/signals-YYYY-MM-DD.sqlite` is made; the last seven are kept.',
      },
      {
        de: 'Von sich aus sendet Novlet nichts Aufgezeichnetes; Absturzberichte bleiben lokal in `Crashpad/`.',
        en: 'Novlet sends nothing that it recorded of its own accord; crash reports stay local in `Crashpad/`.',
      },
    ],
  },
  {
    label: { de: 'Updates', en: 'Updates' },
    items: [
      {
        de: 'Nur die installierte Version aktualisiert sich (Velopack; unter Windows im Ordner ihrer Paket-ID in `%LOCALAPPDATA%`, unter macOS `Orvane Novlet.app` im Ordner Programme). Eine Minute nach dem Start und dann alle vier Stunden liest sie `releases.win.json` (unter macOS `releases.osx-arm64.json` oder `releases.osx-x64.json`) von `/download/novlet/`, mit „Vorabversionen erhalten“ von `/download/novlet-preview/`, und lädt eine neuere Version still im Hintergrund. Die Anfrage nennt die Paket-ID, die installierte Version und eine zufällige Kennung von Velopack, aber nichts Aufgezeichnetes.',
        en: 'Only the installed version updates itself (Velopack; on Windows in the folder of its package ID in `%LOCALAPPDATA%`, on macOS `Orvane Novlet.app` in the Applications folder). One minute after the start and then every four hours it reads `releases.win.json` (on macOS `releases.osx-arm64.json` or `releases.osx-x64.json`) from `/download/novlet/`, with “Get pre-release versions” from `/download/novlet-preview/`, and downloads a newer version quietly in the background. The request names the package ID, the installed version and a random identifier made by Velopack, but nothing that was recorded.',
      },
      {
        de: 'Ein geladenes Update wird mit „Installieren und neu starten“ im Update-Menü des Fensters, über das Menü im Infobereich oder beim nächsten Start installiert – immer über das normale Beenden, das zuerst die Intervalle und die Datenbank schließt. Der Datenordner bleibt, auch beim Deinstallieren.',
        en: 'A downloaded update is installed through “Install and restart” in the window’s update menu, through the tray menu or at the next start – always through the ordinary quit, which closes the intervals and the database first. The data folder stays, also when Novlet is uninstalled.',
      },
    ],
  },
  {
    label: { de: 'Autostart', en: 'Autostart' },
    items: [
      {
        de: 'Windows und macOS: der Anmeldeeintrag des Betriebssystems, nur in der installierten Version. Linux: `~/.config/autostart/orvane-novlet.desktop`.',
        en: 'Windows and macOS: the login item of the operating system, only in the installed version. Linux: `~/.config/autostart/orvane-novlet.desktop`.',
      },
    ],
  },
];

export const COLOURS_NOTE: Note = [
  {
    label: STORE,
    items: [
      {
        de: 'Eine festgelegte Farbe steht in `config.json` unter `colours.byContext`. Der Schlüssel ist der Kontext (die Remote-URL oder der Pfad), der Wert enthält `colour` (ein Platz der Palette von `w0` bis `w9` oder `#rrggbb`) und `label`.',
        en: 'A pinned colour lives in `config.json` under `colours.byContext`. The key is the context (the remote URL or the path); the value holds `colour` (a palette slot from `w0` to `w9`, or `#rrggbb`) and `label`.',
      },
      {
        de: 'In `signals.sqlite` steht nichts über Farben. Der Kalender bekommt sie über `/api/v1/work-blocks?include=colours`.',
        en: 'Nothing about colours is written to `signals.sqlite`. The calendar gets them through `/api/v1/work-blocks?include=colours`.',
      },
      {
        de: 'Ein Speichern, das nur Farben ändert, startet keine Quelle neu.',
        en: 'A save that changes only colours restarts no source.',
      },
    ],
  },
];
