import type { CapturingApp } from '../../core/providers/ports.js';
import { isPlainObject } from '../../shared/model/validation.js';
import { imageNameOf, packagedProcessName, withoutExe } from './processNames.js';

/** The resident helper that lists the active capture sessions of Windows. */
export const AUDIO_SESSIONS_HELPER_NAME = 'audio-sessions';

/** A capture session that is active now. Unknown texts are empty. */
export interface AudioSession {
  readonly pid: number;
  readonly path: string;
  /** The image name, as a process list shows it. */
  readonly name: string;
  readonly packageFamilyName: string;
}

/** Reads one answer line of the helper; throws when it reports a failure or makes no sense. */
export function parseAudioSessionsAnswer(line: string): AudioSession[] {
  const answer = parseJson(line);
  if (!isPlainObject(answer)) throw helperError('unreadable answer');
  if (answer['ok'] !== true) throw helperError(textOf(answer['error']) || 'failed');
  const { sessions } = answer;
  if (!Array.isArray(sessions)) throw helperError('unreadable answer');
  return sessions.filter(isPlainObject).flatMap(({ pid, path, name, packageFamilyName }) => {
    if (typeof pid !== 'number' || !Number.isInteger(pid) || pid <= 0) return [];
    return { pid, path: textOf(path), name: textOf(name), packageFamilyName: textOf(packageFamilyName) };
  });
}

export function sessionsToApps(sessions: readonly AudioSession[]): CapturingApp[] {
  return sessions.flatMap((session) => {
    const packageId = session.packageFamilyName.trim();
    const path = session.path.trim();
    const imageName = path === '' ? session.name.trim().toLowerCase() : imageNameOf(path);
    const processName = packageId === '' ? withoutExe(imageName) : packagedProcessName(packageId);
    if (processName === '') return [];
    return { processName, pid: session.pid, ...(packageId !== '' && { packageId }), ...(path !== '' && { path }) };
  });
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

function helperError(reason: string): Error {
  return new Error(`${AUDIO_SESSIONS_HELPER_NAME}: ${reason}`);
}
