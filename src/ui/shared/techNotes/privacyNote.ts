import type { Note } from './note.js';

/** Names every event and every field that the usage data can hold, in the order of their catalogue. */
export const PRIVACY_NOTE_TEXTS: Note = [
  {
    label: { de: 'Was gesendet wird', en: 'What is sent' },
    items: [
      {
        de: 'Gesendet wird erst nach deiner Zustimmung (`telemetry.enabled` in `config.json`): einzelne Ereignisse als OpenTelemetry-Logeinträge an Azure Application Insights, wo sie als `customEvents` ankommen. Keine Metriken, keine Traces.',
        en: 'Nothing is sent before you agree (`telemetry.enabled` in `config.json`). Then single events go as OpenTelemetry log records to Azure Application Insights, where they arrive as `customEvents`. No metrics, no traces.',
      },
      {
        de: 'Jedes Ereignis trägt `channel` (`stable`, `preview` oder `dev`), `platform` (`win32`, `darwin`, `linux`), `arch` (`x64`, `arm64`, `other`) und `language` (`de`, `en`), dazu die Version von Novlet (`service.version`) und eine zufällige Installations-ID (`service.instance.id`): eine UUID, die bei der ersten Zustimmung entsteht und nichts mit dir oder dem Rechner zu tun hat.',
        en: 'Every event carries `channel` (`stable`, `preview` or `dev`), `platform` (`win32`, `darwin`, `linux`), `arch` (`x64`, `arm64`, `other`) and `language` (`de`, `en`), and beside them the version of Novlet (`service.version`) and a random install ID (`service.instance.id`): a UUID made when you first agree, with no relation to you or the computer.',
      },
      {
        de: '`app_started` bei jedem Start: `first_run_after_install` (der erste Start nach der Installation, ja oder nein) und `os_major` (10 oder 11 unter Windows, die Darwin-Hauptversion unter macOS, fehlt unter Linux).',
        en: '`app_started` at every start: `first_run_after_install` (the first start after the installation, yes or no) and `os_major` (10 or 11 on Windows, the Darwin major version on macOS, absent on Linux).',
      },
      {
        de: '`app_daily` einmal je 24 Stunden, während Novlet läuft: ja oder nein für `windows`, `files`, `git`, `claude`, `codex`, `copilot`, `microphone`, `wifi`, `wifi_nearby`, `api`, `autostart` und `paused`; `remote_hosts` und `paired_clients` als Stufe (`0`, `1`, `2-5`, `6+`); `retention_days` als Zahl; `theme` (`system`, `light`, `dark`); `uptime_hours` als Stufe (`0-1`, `1-8`, `8-24`, `24-72`, `72+`).',
        en: '`app_daily` once per 24 hours while Novlet runs: yes or no for `windows`, `files`, `git`, `claude`, `codex`, `copilot`, `microphone`, `wifi`, `wifi_nearby`, `api`, `autostart` and `paused`; `remote_hosts` and `paired_clients` as a step (`0`, `1`, `2-5`, `6+`); `retention_days` as a number; `theme` (`system`, `light`, `dark`); `uptime_hours` as a step (`0-1`, `1-8`, `8-24`, `24-72`, `72+`).',
      },
      {
        de: '`telemetry_enabled` einmal, gleich nach der Zustimmung, ohne weitere Felder.',
        en: '`telemetry_enabled` once, right after the consent, with no further fields.',
      },
      {
        de: '`feature_toggled`, wenn du eine Quelle oder den Autostart umschaltest: `feature` (eine der oben genannten Quellen oder `autostart`) und `enabled` (ja oder nein).',
        en: '`feature_toggled` when you switch a source or the autostart: `feature` (one of the sources named above, or `autostart`) and `enabled` (yes or no).',
      },
      {
        de: '`pairing_changed`, wenn ein Kalender gekoppelt oder seine Kopplung widerrufen wird: `action` (`created`, `revoked`).',
        en: '`pairing_changed` when a calendar is paired or its pairing revoked: `action` (`created`, `revoked`).',
      },
      {
        de: '`update` beim automatischen Update: `phase` (`ready` geladen, `error` fehlgeschlagen, `applied` installiert).',
        en: '`update` during the automatic update: `phase` (`ready` downloaded, `error` failed, `applied` installed).',
      },
      {
        de: '`collector_error`, wenn eine Quelle nicht arbeiten kann, höchstens einmal am Tag je Quelle und Code: `collector` (die Quelle; jeder andere Rechner als `remote`) und `code` (aus einer festen Liste, sonst `other`). Nie die Fehlermeldung.',
        en: '`collector_error` when a source cannot work, at most once a day per source and code: `collector` (the source; every remote machine as `remote`) and `code` (from a fixed list, otherwise `other`). Never the message of the error.',
      },
      {
        de: '`process_gone`, wenn ein Prozess der Fenster unerwartet endet: `kind` (`renderer`, `child`) und `reason` (der Grund, etwa `crashed` oder `oom`).',
        en: '`process_gone` when a process of the windows ends abnormally: `kind` (`renderer`, `child`) and `reason` (the reason, such as `crashed` or `oom`).',
      },
    ],
  },
  {
    label: { de: 'Was nie gesendet wird', en: 'What is never sent' },
    items: [
      {
        de: 'Nichts von dem, was Novlet aufzeichnet: keine Fenstertitel, Programme, Dateien, Pfade, Repositorys, Commits, Prompts, WLAN-Namen, Rechnernamen, Projekte, Zeiten oder Inhalte, weder dein Name noch der deines Rechners.',
        en: 'Nothing that Novlet records: no window titles, programs, files, paths, repositories, commits, prompts, Wi-Fi names, machine names, projects, times or contents, neither your name nor that of your computer.',
      },
      {
        de: 'Jedes Feld ist ja oder nein, eine begrenzte Zahl oder ein Wert aus einer festen Liste (`src/core/telemetry/catalogue`). Ein Ereignis, das nicht dazu passt, wird verworfen, bevor es den Rechner verlässt. Eine Ablehnung sendet nichts.',
        en: 'Every field is yes or no, a bounded number or a value of a fixed list (`src/core/telemetry/catalogue`). An event that does not fit is dropped before it leaves the computer. A refusal sends nothing.',
      },
    ],
  },
  {
    label: { de: 'Übertragung und Speicherung', en: 'Transfer and storage' },
    items: [
      {
        de: 'Übertragen wird per HTTPS an den Eingang von Application Insights, den die Telemetrie-Verbindung dieser Version nennt; dort bleiben die Ereignisse 90 Tage. Jedes trägt `microsoft.client.ip` = `0.0.0.0`, damit der Dienst aus der Absenderadresse keinen Ort ableitet.',
        en: 'Events travel over HTTPS to the Application Insights ingestion endpoint that the telemetry connection of this version names, and are kept there for 90 days. Each carries `microsoft.client.ip` = `0.0.0.0`, so that the service derives no location from the address it comes from.',
      },
      {
        de: 'Was zum Senden nötig ist, wird erst nach der Zustimmung geladen und sendet keine eigene Statistik. Was ohne Netz nicht gesendet werden konnte, wartet im Ordner der Benutzerdaten unter `telemetry-queue`.',
        en: 'What it takes to send is loaded only after the consent and sends no statistics of its own. What could not be sent without a network waits in the user data folder under `telemetry-queue`.',
      },
      {
        de: 'Ausschalten löscht `telemetry-queue`. `telemetry.json` behält die Installations-ID, die Zeit des letzten `app_daily` und welche `collector_error` heute schon gesendet wurden, damit eine spätere Zustimmung dieselbe Installation fortsetzt und ein Neustart nichts doppelt meldet. Solange die Nutzungsdaten aus sind, wird nichts davon gesendet.',
        en: 'Switching off deletes `telemetry-queue`. `telemetry.json` keeps the install ID, the time of the last `app_daily` and which `collector_error` events were already sent today, so that a later consent continues the same installation and a restart reports nothing twice. None of it is sent while usage data are off.',
      },
    ],
  },
];
