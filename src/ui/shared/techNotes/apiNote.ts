import { type Note, STORE } from './note.js';

export const API_NOTE: Note = [
  {
    label: { de: 'Wie der Kalender liest', en: 'How the calendar reads' },
    items: [
      {
        de: 'Ein HTTP-Server nur auf `127.0.0.1`, am Port `api.port` (Standard 41337; ist er belegt, an einem der neun folgenden). Der Kalender liest nur mit `GET`; der Inhalt einer Anfrage wird nie gelesen.',
        en: 'An HTTP server on `127.0.0.1` only, on the port `api.port` (default 41337; when it is taken, on one of the nine that follow). The calendar reads with `GET` only; the body of a request is never read.',
      },
      {
        de: 'Die Endpunkte `/api/v1/info`, `/api/v1/pairing`, `/api/v1/signals?from&to` (höchstens 62 Tage und 10.000 Signale), `/api/v1/agent-sessions`, `/api/v1/agent-usage`, `/api/v1/work-blocks`, `/api/v1/topic-blocks` und `/api/v1/notes`.',
        en: 'The endpoints `/api/v1/info`, `/api/v1/pairing`, `/api/v1/signals?from&to` (at most 62 days and 10,000 signals), `/api/v1/agent-sessions`, `/api/v1/agent-usage`, `/api/v1/work-blocks`, `/api/v1/topic-blocks` and `/api/v1/notes`.',
      },
      {
        de: 'Wer Daten liest, braucht ein Bearer-Token, das für genau einen Origin gilt. `Host` muss `127.0.0.1` oder `localhost` mit dem Port nennen (Schutz vor DNS-Rebinding), CORS gibt es nur für erlaubte Origins, und zehn Fehlversuche in 60 s sperren einen Origin aus. Jede Antwort trägt `Cache-Control: no-store`.',
        en: 'Reading data takes a bearer token that is valid for exactly one origin. `Host` has to name `127.0.0.1` or `localhost` with the port (against DNS rebinding), CORS exists only for allowed origins, and ten failed attempts within 60 s lock an origin out. Every answer carries `Cache-Control: no-store`.',
      },
      {
        de: 'Woher eine SSH-Anmeldung kam (`from`), gibt die API nie heraus.',
        en: 'Where an SSH login came from (`from`) is never handed out.',
      },
    ],
  },
  {
    label: STORE,
    items: [
      {
        de: '`tokens.json` im Ordner der Benutzerdaten enthält je Token nur seinen SHA-256-Hash, den Origin, die Bezeichnung und die Zeiten. Das Token selbst wird einmal angezeigt und nie gespeichert.',
        en: '`tokens.json` in the user data folder holds only the SHA-256 hash, the origin, the label and the times of each token. The token itself is shown once and never stored.',
      },
      {
        de: 'Das Zugriffsprotokoll (die letzten 200 Anfragen, ohne Token und Abfrage) liegt nur im Arbeitsspeicher.',
        en: 'The access log (the last 200 requests, without token and query) is kept in memory only.',
      },
    ],
  },
];
