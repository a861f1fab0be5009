import { asAgentKind } from '../../shared/model/signals.js';
import { asRecord, asString } from '../agents/parseHelpers.js';
import type { UsageSession } from './usageSources.js';

/** The sessions in a value of any shape: one broken record never costs the answer. */
export function toUsageSessions(value: unknown): UsageSession[] {
  if (!Array.isArray(value)) return [];
  return value.flatMap((entry) => {
    const record = asRecord(entry);
    return (record && toUsageSession(record)) ?? [];
  });
}

/** Null for a record without an id; whatever else is missing or of another type becomes empty. */
export function toUsageSession(record: Readonly<Record<string, unknown>>): UsageSession | null {
  const id = asString(record['id']);
  const source = asString(record['source']);
  if (id === undefined) return null;
  return {
    id,
    agent: asAgentKind(record['agent']),
    project: asString(record['project']) ?? '',
    title: asString(record['title']) ?? '',
    blocks: asList(record['blocks']).flatMap(readBlock),
    prompts: asList(record['prompts']).filter(isFiniteNumber),
    turnEnds: asList(record['turnEnds']).filter(isFiniteNumber),
    ...(source ? { source } : {}),
  };
}

function readBlock(value: unknown): UsageSession['blocks'][number][] {
  const { beginMs, endMs, promptCount } = asRecord(value) ?? {};
  if (typeof beginMs !== 'number' || typeof endMs !== 'number') return [];
  return [{ beginMs, endMs, promptCount: typeof promptCount === 'number' ? promptCount : 0 }];
}

function asList(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}

function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value);
}
