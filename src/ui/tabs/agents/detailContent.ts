import { formatClockSeconds, formatCount } from '../../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../../shared/i18n/texts.js';
import type { BoardTask, BoardTaskDetail } from '../../../shared/taskboard/board.js';
import {
  formatElapsed,
  lastActivity,
  type RowKind,
  rowKind,
  turnOf,
  turnStart,
} from '../../../shared/taskboard/boardModel.js';
import { answerView } from '../../shared/answerView.js';
import { append, el } from '../../shared/elements.js';
import { keyed, keyedButton } from '../../shared/focusKeys.js';
import { iconButton } from '../../shared/iconButtons.js';
import { attachHint } from '../../shared/tooltip.js';
import type { BoardDraw } from './boardDraw.js';
import { tickOf } from './card.js';
import { cutLine, ICON_DISMISS, providerBadge, relativeTime, stateWord, warning, withDateHint } from './pieces.js';
import {
  ACTIVITY_LABELS,
  approvalText,
  asksText,
  BACKGROUND_KINDS,
  BACKGROUND_STALE,
  backgroundStale,
  descriptionOf,
  formatRelative,
  LAST_KNOWN,
  notOpenable,
  openLabel,
  projectOf,
  titleOf,
} from './words.js';

export const DETAIL_TITLE_ID = 'agents-detail-title';

/** The long parts of the selected session as far as they were fetched. A failed fetch keeps the last good one. */
export interface FetchedDetail {
  readonly detail: BoardTaskDetail | null;
  readonly error: string | null;
}

/** What "Letztes Ergebnis" shows. */
export interface ShownResult {
  readonly text: string;
  readonly isCut: boolean;
}

/** Everything but the whole result and the timeline comes from the list's session, which is new with every poll. */
export function detailContent(
  task: BoardTask,
  fetched: FetchedDetail,
  draw: BoardDraw,
  close: () => void,
  resultView: (result: ShownResult) => HTMLElement,
): { readonly head: HTMLElement; readonly parts: readonly HTMLElement[] } {
  const { detail, error } = fetched;
  const { marks, nowMs, openProblem } = draw;
  const kind = rowKind(task, marks);
  const closeLabel = t({ de: 'Details schließen (Esc)', en: 'Close details (Esc)' });
  const closeButton = keyed(iconButton(ICON_DISMISS, closeLabel, ''), 'detail-close');
  closeButton.addEventListener('click', close);
  const title = el('h2', 'is-selectable', titleOf(task));
  title.id = DETAIL_TITLE_ID;
  attachHint(title, titleOf(task), { whenTruncated: title });
  const facts = [task.model, task.cwd].filter(Boolean).join(' · ');
  const parts = [
    append(
      el('div', 'agents-detail-state'),
      stateWord(task, kind, turnOf(task, marks) === 'you'),
      factsLine(task, nowMs),
    ),
    actions(task, draw),
    // Shown only where the pane hides the list, which says the same.
    openProblem !== null && append(el('div', 'agents-detail-problem'), warning(openProblem, 'status')),
    error !== null && warning(error, 'status'),
    (task.lastKnown || detail?.lastKnown === true) && warning(t(LAST_KNOWN)),
    (task.status !== 'idle' || kind === 'asks') &&
      part(t({ de: 'Jetzt', en: 'Now' }), el('p', 'agents-now is-selectable', nowText(task, kind))),
    resultView({
      text: detail?.completionMessage ?? task.completionPreview,
      isCut: detail?.completionTruncated === true,
    }),
    task.background.length > 0 && backgroundPart(task, nowMs),
    part(t({ de: 'Verlauf', en: 'Timeline' }), timeline(fetched)),
    facts !== '' && el('p', 'hint is-selectable', facts),
  ].filter((shown) => shown !== false);
  return { head: append(el('div', 'agents-detail-head'), title, closeButton), parts };
}

function factsLine(task: BoardTask, nowMs: number): HTMLElement {
  const elapsed = formatElapsed(turnStart(task), nowMs);
  const ago = formatRelative(lastActivity(task), nowMs);
  const age =
    task.status === 'running'
      ? { de: `läuft seit ${elapsed}`, en: `running for ${elapsed}` }
      : { de: `zuletzt aktiv ${ago}`, en: `last active ${ago}` };
  return append(
    el('p', 'hint'),
    `${projectOf(task)} · `,
    providerBadge(task.provider),
    ' · ',
    el('span', 'agents-age', t(age)),
  );
}

function actions(task: BoardTask, draw: BoardDraw): HTMLElement {
  const { id, provider, canOpen } = task;
  const row = el('div', 'actions');
  if (canOpen) row.append(keyedButton('btn btn-primary', openLabel(provider), 'detail-open', () => draw.open(id)));
  const tick = tickOf(task, draw);
  if (tick) {
    const button = keyedButton('btn', tick.label, 'detail-read', tick.press);
    button.ariaDescription = tick.detail;
    attachHint(button, tick.detail);
    row.append(button);
  }
  return append(row, !canOpen && el('p', 'hint', notOpenable(provider)));
}

function nowText({ provider, question, status, now }: BoardTask, kind: RowKind): string {
  if (kind === 'asks' && question !== '') return asksText(provider, question);
  if (status === 'unknown') {
    return t({
      de: 'Kein Abschluss aufgezeichnet und schon länger keine Aktivität (fünf Minuten, bei einem laufenden Werkzeug eine Stunde). Der Stand ist unklar.',
      en: 'No end recorded and no activity for a while (five minutes, an hour while a tool runs). The state is unclear.',
    });
  }
  if (now.label === 'approval') return approvalText(provider);
  if (now.label !== null) return ACTIVITY_LABELS[now.label];
  return now.text || t({ de: 'Keine Aktivität aufgezeichnet.', en: 'No activity recorded.' });
}

export function resultPart({ text, isCut }: ShownResult): HTMLElement {
  const heading = t({ de: 'Letztes Ergebnis', en: 'Last result' });
  if (text.trim() === '')
    return part(heading, hint({ de: 'Noch kein abgeschlossenes Ergebnis.', en: 'No finished result yet.' }));
  return append(
    part(heading, answerView(text, 'agents-result')),
    isCut &&
      hint({
        de: 'Gekürzt; das ganze Ergebnis steht in der Sitzung.',
        en: 'Shortened; the whole result is in the session.',
      }),
  );
}

function backgroundPart(task: BoardTask, nowMs: number): HTMLElement {
  const count = formatCount(task.background.length);
  const lines = task.background.map((job) => {
    const kindAndTime = append(
      el('span', 'hint'),
      `${BACKGROUND_KINDS[job.kind]} · `,
      relativeTime(job.startedAt, nowMs),
    );
    return append(el('li'), cutLine('', descriptionOf(job)), withDateHint(kindAndTime, job.startedAt));
  });
  return append(
    part(
      t({ de: `Im Hintergrund · ${count}`, en: `In the background · ${count}` }),
      append(el('ul', 'agents-jobs'), ...lines),
    ),
    backgroundStale(task, nowMs) && hint(BACKGROUND_STALE),
  );
}

function timeline({ detail, error }: FetchedDetail): HTMLElement {
  if (!detail) return error === null ? hint({ de: 'wird geladen…', en: 'loading…' }) : el('p', 'hint', '–');
  if (detail.lastKnown)
    return hint({ de: 'Erst wieder, wenn die Datei lesbar ist.', en: 'Again once the file can be read.' });
  if (detail.activity.length === 0) return hint({ de: 'Keine Einträge.', en: 'No entries.' });
  const entries = detail.activity.toReversed().map(({ kind, label, text, at }) => {
    const [firstLine = ''] = text.split('\n', 1);
    return append(
      el('li', kind === 'result' || kind === 'progress' ? 'is-words' : ''),
      el('span', 'agents-time', formatClockSeconds(at)),
      cutLine('', label === null ? firstLine : ACTIVITY_LABELS[label]),
    );
  });
  return append(el('ol', 'agents-timeline'), ...entries);
}

function part(heading: string, content: HTMLElement): HTMLElement {
  return append(el('section', 'agents-detail-part'), el('h3', '', heading), content);
}

function hint(text: BilingualText): HTMLElement {
  return el('p', 'hint', t(text));
}
