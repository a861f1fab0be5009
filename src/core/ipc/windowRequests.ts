import { type RenderReport, UI_TABS, type UiTab } from '../../shared/bridge/status.js';
import { invalid, isPlainObject, type ValidationResult, valid } from '../../shared/model/validation.js';
import { fieldOf, readInteger, readString } from './payload.js';

const MAX_PAUSE_MINUTES = 24 * 60;

const MAX_COUNTS = 64;
const MAX_COUNT_KEY_LENGTH = 64;
const MAX_COUNT = 1_000_000;
const MAX_PROBLEMS = 32;
const MAX_PROBLEM_LENGTH = 500;

/** A session of the agents board: a Codex thread, a Claude Code session or one of the demo. */
const BOARD_TASK_ID = /^(?:claude:)?[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i;
const DEMO_TASK_ID = /^demo:\d{1,3}$/;

/** Null stands for a pause until resumed. */
export function validatePauseMinutes(payload: unknown): ValidationResult<number | null> {
  if (!isPlainObject(payload)) {
    return invalid('minutes', { de: 'Keine Pausendauer angegeben.', en: 'No pause length given.' });
  }
  if (payload['minutes'] === null) return valid(null);
  const minutes = readInteger(payload['minutes'], 1, MAX_PAUSE_MINUTES);
  return minutes === undefined
    ? invalid('minutes', {
        de: `Pausendauer muss zwischen 1 und ${MAX_PAUSE_MINUTES} Minuten liegen.`,
        en: `The pause must be between 1 and ${MAX_PAUSE_MINUTES} minutes long.`,
      })
    : valid(minutes);
}

export function validateBoardTaskId(payload: unknown): ValidationResult<string> {
  const id = readString(fieldOf(payload, 'id'), 64);
  return id !== undefined && (BOARD_TASK_ID.test(id) || DEMO_TASK_ID.test(id))
    ? valid(id)
    : invalid('id', { de: 'Unbekannte Sitzung.', en: 'Unknown session.' });
}

/** Keeps what is usable of a report; only an unknown area or counts that are no record refuse it. */
export function validateRenderReport(payload: unknown): ValidationResult<RenderReport> {
  const tab = validateTab(payload);
  if (!tab.ok) return tab;
  const counts = fieldOf(payload, 'counts') ?? {};
  if (!isPlainObject(counts)) return invalid('counts', { de: 'Ungültige Zählwerte.', en: 'Invalid counts.' });
  const problems = fieldOf(payload, 'problems');
  return valid({
    tab: tab.value,
    counts: Object.fromEntries(
      Object.entries(counts)
        .slice(0, MAX_COUNTS)
        .filter(([key, count]) => key.length <= MAX_COUNT_KEY_LENGTH && readInteger(count, 0, MAX_COUNT) !== undefined),
    ) as Record<string, number>,
    problems: (Array.isArray(problems) ? problems : [])
      .slice(0, MAX_PROBLEMS)
      .flatMap((problem) => readString(problem, MAX_PROBLEM_LENGTH) || []),
  });
}

function validateTab(payload: unknown): ValidationResult<UiTab> {
  if (!isPlainObject(payload)) return invalid('tab', { de: 'Kein Reiter angegeben.', en: 'No tab given.' });
  const asked = readString(payload['tab'], 32);
  const tab = UI_TABS.find((known) => known === asked);
  return tab === undefined ? invalid('tab', { de: 'Unbekannter Reiter.', en: 'Unknown tab.' }) : valid(tab);
}
