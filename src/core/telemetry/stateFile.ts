import { rmSync } from 'node:fs';
import path from 'node:path';
import { z } from 'zod';
import { readJsonObject } from '../fs/readJsonObject.js';
import { writeFileAtomicSync } from '../fs/writeFileAtomic.js';

export const TELEMETRY_STATE_FILE_NAME = 'telemetry.json';
/** Where the exporter keeps what it could not send yet. */
export const TELEMETRY_QUEUE_FOLDER = 'telemetry-queue';

/** What outlives a restart and a withdrawn consent. */
export interface TelemetryState {
  /** Random, made at the first yes. */
  readonly installId: string | null;
  readonly lastDailyAt: number | null;
  /** The UTC day, counted from the epoch, to which `errorsSent` belongs. */
  readonly errorDay?: number | null;
  /** Each as `collector|code`. */
  readonly errorsSent?: readonly string[];
}

export const NO_TELEMETRY_STATE: TelemetryState = { installId: null, lastDailyAt: null };

export interface TelemetryStateFile {
  /** A file that is missing or broken reads as no state. */
  read(): TelemetryState;
  /** Throws when it cannot. */
  write(state: TelemetryState): void;
}

/** Each key falls back on its own, so that one bad value spoils no other. */
const StateSchema = z.object({
  installId: z
    .string()
    .regex(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/)
    .nullable()
    .catch(null),
  lastDailyAt: z.int().min(0).nullable().catch(null),
  errorDay: z.int().min(0).nullable().catch(null),
  errorsSent: z.array(z.string().max(100)).max(500).catch([]),
});

export function telemetryStateFile(userDataPath: string): TelemetryStateFile {
  const file = path.join(userDataPath, TELEMETRY_STATE_FILE_NAME);
  return {
    read: () => {
      const stored = readJsonObject(file);
      return stored === null ? NO_TELEMETRY_STATE : StateSchema.parse(stored);
    },
    write: (state) => writeFileAtomicSync(file, `${JSON.stringify(state, null, 2)}\n`),
  };
}

export function telemetryQueuePath(userDataPath: string): string {
  return path.join(userDataPath, TELEMETRY_QUEUE_FOLDER);
}

/** Throws when a file stays busy. */
export function deleteTelemetryQueue(userDataPath: string): void {
  rmSync(telemetryQueuePath(userDataPath), { recursive: true, force: true, maxRetries: 3, retryDelay: 100 });
}
