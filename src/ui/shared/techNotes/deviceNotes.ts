import { COLLECT, type Note, STORE } from './note.js';

export const PRESENCE_NOTE: Note = [
  {
    label: COLLECT,
    items: [
      {
        de: 'Die Sekunden seit der letzten Eingabe mit Tastatur oder Maus, wie das System sie als Leerlaufzeit meldet, gelesen alle `userActive.pollSec` Sekunden (Standard 5). Welche Taste gedrückt wurde, sieht Novlet nie.',
        en: 'The seconds since the last keyboard or mouse input, as the system reports its idle time, read every `userActive.pollSec` seconds (default 5). Novlet never sees which key was pressed.',
      },
      {
        de: 'Erreicht die Zeit ohne Eingabe die Pausenschwelle (`userActive.idleThresholdSec`), endet `user.active`, zurückdatiert auf die letzte Eingabe. Auch Sperren, Ruhezustand und Beenden schließen das Intervall; Stücke unter einer Sekunde entfallen. Solange die Aufzeichnung pausiert, wird `user.active` nicht geschrieben.',
        en: 'When the time without input reaches the break threshold (`userActive.idleThresholdSec`), `user.active` ends, backdated to the last input. Locking, sleep and quitting close the interval too; pieces shorter than a second are dropped. While recording is paused, `user.active` is not written.',
      },
      {
        de: 'Ob der Rechner gesperrt ist, sagen die Sperr- und Entsperr-Ereignisse des Betriebssystems (Windows, macOS) und sein Leerlaufzustand, unter Windows auch ein Vordergrundfenster von `LockApp` oder `LogonUI`. Unter Linux wird keine Sperre erkannt.',
        en: 'Whether the computer is locked comes from the lock and unlock events of the operating system (Windows, macOS) and from its idle state, on Windows also from a foreground window of `LockApp` or `LogonUI`. On Linux no lock is recognised.',
      },
      {
        de: '`computer.active`: Ein Lebenszeichen alle 30 s verlängert das Intervall. Sein Beginn wird auf den Start des Systems zurückdatiert; drei ausgebliebene Lebenszeichen gelten als Ruhezustand.',
        en: '`computer.active`: a heartbeat every 30 s extends the interval. Its begin is backdated to the start of the system; three missed heartbeats count as sleep.',
      },
    ],
  },
  {
    label: STORE,
    items: [
      {
        de: 'Tabelle `signals`, drei Arten von Intervallen: `user.active` mit `idleThresholdSec` und `endReason` in `data`, `computer.active` mit `endReason` und `beginSource`, `session.locked` ohne Daten.',
        en: 'Table `signals`, three types of intervals: `user.active` with `idleThresholdSec` and `endReason` in `data`, `computer.active` with `endReason` and `beginSource`, `session.locked` without data.',
      },
      {
        de: 'Ein offenes Intervall hat die ID `<Typ>:<Beginn in ms>` und wird bei jeder Abfrage mit dem neuen `end_ms` überschrieben. Nach einem Absturz bekommt es beim nächsten Start `endReason: unclean`.',
        en: 'An open interval has the ID `<type>:<begin in ms>` and is written again with the new `end_ms` on every poll. After a crash it gets `endReason: unclean` at the next start.',
      },
    ],
  },
];

export const WINDOWS_NOTE: Note = [
  {
    label: COLLECT,
    items: [
      {
        de: 'Alle `windows.pollSec` Sekunden (Standard 2) fragt Novlet das System nach dem Vordergrundfenster, unter macOS über sein Hilfsprogramm `window-helper`: Fenstertitel, Prozessname, Programmpfad und Prozess-ID, unter macOS die Bundle-ID. Browser-Adressen werden nie abgefragt. macOS gibt Titel nur mit der Berechtigung „Bildschirmaufnahme“ heraus, unter Wayland gibt es keine Fenster. Ob die Plattform geprüft ist, steht unter „Daten“.',
        en: 'Every `windows.pollSec` seconds (default 2) Novlet asks the system for the foreground window, on macOS through its helper `window-helper`: window title, process name, program path and process ID, on macOS the bundle ID. Browser addresses are never asked for. macOS hands out titles only with the “Screen Recording” permission, and under Wayland there are no windows. “Data” tells whether the platform is tested.',
      },
      {
        de: 'Keine Eingabe, ein gesperrter Rechner oder kein Vordergrundfenster beendet den laufenden Abschnitt.',
        en: 'No input, a locked computer or no foreground window ends the current segment.',
      },
      {
        de: 'Die Ausnahmen dieser Karte greifen, bevor etwas gespeichert wird; die erste passende gilt. „Nicht aufzeichnen“ schreibt nichts, „Nur Zeit, ohne Titel“ schreibt `ProcessName: redacted` ohne Titel und Pfad. Ist „Fenstertitel mitschreiben“ aus, bleibt nur der Titel leer.',
        en: 'The exclusions of this card apply before anything is stored; the first match wins. “Do not record” writes nothing, “Time only, without title” writes `ProcessName: redacted` without title and path. With “Record window titles” off, only the title stays empty.',
      },
      {
        de: 'Ein Abschnitt wird erst geschrieben, wenn er die kürzeste Fensterzeit (`windows.minSegmentSec`) erreicht; auch ein neuer Titel beginnt erst dann einen eigenen. Die Rückkehr zum selben Fenster (gleicher Prozess und Pfad) innerhalb von `windows.mergeGapSec` verlängert den vorigen Abschnitt.',
        en: 'A segment is written only once it reaches the shortest window time (`windows.minSegmentSec`); a new title, too, begins one of its own only then. Coming back to the same window (same process and path) within `windows.mergeGapSec` extends the previous segment.',
      },
    ],
  },
  {
    label: STORE,
    items: [
      {
        de: 'Tabelle `signals`, `type` `window.active`, ein Intervall je Abschnitt mit der ID `window.active:<Beginn>`.',
        en: 'Table `signals`, `type` `window.active`, one interval per segment with the ID `window.active:<begin>`.',
      },
      {
        de: '`data`: `ProcessId`, `ProcessName`, `WindowTitle`, `FileName` (der Programmpfad), wenn bekannt `ProductName` und `bundleId`, und `redacted`.',
        en: '`data`: `ProcessId`, `ProcessName`, `WindowTitle`, `FileName` (the program path), `ProductName` and `bundleId` when known, and `redacted`.',
      },
      {
        de: 'Titel und Pfade gelangen nie in das Protokoll `tracker.log`.',
        en: 'Titles and paths never reach the log `tracker.log`.',
      },
    ],
  },
];

export const FILES_NOTE: Note = [
  {
    label: COLLECT,
    items: [
      {
        de: 'Novlet abonniert für jeden Ordner samt Unterordnern die Änderungsmeldungen des Betriebssystems (Windows-API, FSEvents unter macOS, inotify unter Linux). Keine Datei wird abgefragt, kein Inhalt gelesen.',
        en: 'Novlet subscribes to the change notifications of the operating system for every folder and its subfolders (the Windows API, FSEvents on macOS, inotify on Linux). No file is polled and no content is read.',
      },
      {
        de: 'Die Ausschlussmuster wendet schon die Beobachtung selbst an: Meldungen aus ausgeschlossenen Ordnern erreichen Novlet nicht.',
        en: 'The watcher itself applies the exclude patterns: events from excluded folders never reach Novlet.',
      },
      {
        de: 'Meldungen werden im Arbeitsspeicher je Datei und Zeitraum (`files.bucketMinutes`) gezählt und alle 30 Sekunden geschrieben. Ändern sich in einem Zeitraum unter einem Ordner mehr Dateien als `files.burstThreshold`, ersetzt eine Sammelzeile mit höchstens den drei aktivsten Unterordnern die einzelnen Zeilen.',
        en: 'Events are counted in memory per file and time span (`files.bucketMinutes`) and written every 30 seconds. When more files than `files.burstThreshold` change under one folder within a span, one summary row with at most the three most active subfolders replaces the single rows.',
      },
    ],
  },
  {
    label: STORE,
    items: [
      {
        de: 'Tabelle `signals`, `type` `file.changed`, ein Intervall je Datei und Zeitraum (erste bis letzte Änderung), ID `file:<SHA-1 des Pfads>:<Beginn des Zeitraums>`.',
        en: 'Table `signals`, `type` `file.changed`, one interval per file and time span (first to last change), ID `file:<SHA-1 of the path>:<begin of the time span>`.',
      },
      {
        de: '`data`: `FilePath`, `count` (die Zahl der Änderungen), `kinds` (aufgeteilt in erstellt, geändert und gelöscht), `burst` und bei einer Sammelzeile `folders` (die Unterordner mit ihrer Zahl und ihren `kinds`).',
        en: '`data`: `FilePath`, `count` (the number of changes), `kinds` (split into created, changed and deleted), `burst`, and for a summary row `folders` (the subfolders with their number and their `kinds`).',
      },
    ],
  },
];

export const MICROPHONE_NOTE: Note = [
  {
    label: COLLECT,
    items: [
      {
        de: 'Windows: Ein Hilfsprogramm nennt die Anwendungen mit einer aktiven Aufnahme-Sitzung. Dazu liest `reg.exe query` unter `HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\CapabilityAccessManager\\ConsentStore\\microphone`, welche Anwendung das Mikrofon seit wann benutzt (`LastUsedTimeStop` = 0). Von dort zählt ein Desktop-Programm nur, solange `tasklist` es zeigt; diese Liste wird alle 30 s im Hintergrund erneuert und kann auf einem langsamen Rechner bis zu 10 Minuten alt sein. Das Mikrofon selbst wird nie geöffnet, eine Berechtigung ist nicht nötig.',
        en: 'Windows: a helper names the applications with an active capture session. In addition `reg.exe query` reads under `HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\CapabilityAccessManager\\ConsentStore\\microphone` which application has been using the microphone since when (`LastUsedTimeStop` = 0). From there a desktop program counts only while `tasklist` shows it; that list is renewed in the background every 30 s and may be up to 10 minutes old on a slow computer. The microphone itself is never opened, and no permission is needed.',
      },
      {
        de: 'macOS: Ein kleines Hilfsprogramm fragt CoreAudio, ob das Standard-Eingabegerät benutzt wird; Programmnamen gibt es dort nicht, die Anwendung kommt vom Vordergrundfenster. Linux: `pactl list source-outputs`. Beide gelten als ungeprüft.',
        en: 'macOS: a small helper asks CoreAudio whether the default input device is in use; there are no program names, so the application comes from the foreground window. Linux: `pactl list source-outputs`. Both count as untested.',
      },
      {
        de: 'Eine Anwendung beginnt nach zwei Treffern hintereinander und endet nach zwei Abfragen ohne Treffer. Die Ausnahmen der Karte „Fenster“ gelten auch hier.',
        en: 'An application begins after two hits in a row and ends after two misses. The exclusions of the card “Windows” apply here too.',
      },
    ],
  },
  {
    label: STORE,
    items: [
      {
        de: 'Tabelle `signals`, `type` `audio.capture`, ein Intervall je Anwendung, auch mehrere zugleich; ID `audio.capture:<SHA-1 der Anwendung>:<Beginn>`.',
        en: 'Table `signals`, `type` `audio.capture`, one interval per application, also several at a time; ID `audio.capture:<SHA-1 of the application>:<begin>`.',
      },
      {
        de: '`data`: `ProcessName`, `FileName` (der Programmpfad), `source: microphone` und bei Store-Apps unter Windows `packageId`.',
        en: '`data`: `ProcessName`, `FileName` (the program path), `source: microphone`, and `packageId` for Store apps on Windows.',
      },
    ],
  },
];

export const WIFI_NOTE: Note = [
  {
    label: COLLECT,
    items: [
      {
        de: 'Windows: `netsh wlan show interfaces` für das verbundene Netz und `netsh wlan show networks mode=bssid` für die in Reichweite. Die Zeilen mit den Adressen der Zugangspunkte (BSSID) werden übersprungen. Windows 11 gibt die Namen nur mit Standortzugriff heraus.',
        en: 'Windows: `netsh wlan show interfaces` for the connected network and `netsh wlan show networks mode=bssid` for those in range. The lines with the addresses of the access points (BSSID) are skipped. Windows 11 hands out the names only with location access.',
      },
      {
        de: 'macOS: das Hilfsprogramm `Orvane Novlet Wi-Fi.app` (CoreWLAN), nur das verbundene Netz und keine in Reichweite. Den Namen gibt macOS nur heraus, wenn die Ortungsdienste für dieses Hilfsprogramm erlaubt sind. Linux: `nmcli`, gilt als ungeprüft.',
        en: 'macOS: the helper `Orvane Novlet Wi-Fi.app` (CoreWLAN), the connected network only and none in range. macOS hands out the name only when Location Services are allowed for that helper. Linux: `nmcli`, which counts as untested.',
      },
      {
        de: 'Das verbundene Netz alle `wifi.pollSec` Sekunden (Standard 60), die Netze in Reichweite alle `wifi.scanSec` Sekunden (Standard 300). Eine Suche behält je Name das stärkste Signal (0 bis 100), höchstens 50 Netze.',
        en: 'The connected network every `wifi.pollSec` seconds (default 60), the networks in range every `wifi.scanSec` seconds (default 300). A scan keeps the strongest signal (0 to 100) per name, at most 50 networks.',
      },
    ],
  },
  {
    label: STORE,
    items: [
      {
        de: '`wifi.connected`: ein Intervall je Verbindung, in `data` `SSID` (leer bei einem versteckten Netz) und `auth`.',
        en: '`wifi.connected`: one interval per connection, in `data` `SSID` (empty for a hidden network) and `auth`.',
      },
      {
        de: '`wifi.scan`: ein Zeitpunkt (`end_ms` leer), `data.networks` ist eine Liste aus `SSID`, `signal` und `auth`.',
        en: '`wifi.scan`: a point in time (`end_ms` empty), `data.networks` is a list of `SSID`, `signal` and `auth`.',
      },
    ],
  },
];
