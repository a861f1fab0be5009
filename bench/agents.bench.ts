import { randomUUID } from 'node:crypto';
import { appendFileSync, closeSync, mkdirSync, mkdtempSync, openSync, rmSync, writeFileSync, writeSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { AgentCollector } from '../src/core/agents/agentCollector.js';
import { CLAUDE_SOURCE } from '../src/core/claude/claudeSource.js';
import { CODEX_SOURCE } from '../src/core/codex/codexSource.js';
import { LocalFs, localFs } from '../src/core/fs/localFs.js';
import type { SignalStore } from '../src/core/store/contract.js';
import { droppedKey } from '../src/core/store/kvKeys.js';
import { SqliteStore } from '../src/core/store/sqliteStore.js';
import { LineTailer } from '../src/core/tail/lineTailer.js';
import { queryAgentUsageReports } from '../src/core/usage/queryAgentUsage.js';
import { usageSourcesFromStates } from '../src/core/usage/usageSources.js';
import { measureMs, printRatio } from '../test/support/benchmark.js';
import { longestStallMs } from './support/eventLoop.js';

const MIB = 1024 * 1024;
const DAYS = 62;
const SESSIONS = 5_000;
const beginMs = new Date(2026, 6, 1, 8).getTime();
const dayMs = (day: number) => new Date(2026, 6, 1 + day).getTime();

const folder = mkdtempSync(path.join(os.tmpdir(), 'orvane-bench-'));
try {
  await readToolOutput(1024);
  const projectsDir = path.join(folder, 'projects');
  writeTranscripts(projectsDir);
  const store = SqliteStore.open(path.join(folder, 'signals.sqlite'));
  await importHistory(store, projectsDir);
  await scanUnchanged(store, projectsDir);
  await startWithHistory(store, projectsDir);
  reportUsage(store, projectsDir);
  store.close();
} finally {
  rmSync(folder, { recursive: true, force: true });
}

async function readToolOutput(megabytes: number): Promise<void> {
  const sessionsDir = path.join(folder, 'sessions');
  const file = path.join(sessionsDir, '2026/07/01/rollout-s.jsonl');
  writeRollout(file, megabytes);
  const measureWith = async (read: (store: SqliteStore) => Promise<unknown>): Promise<number> => {
    const store = SqliteStore.open(':memory:');
    const ms = await measureAsync(() => read(store));
    store.close();
    return ms;
  };
  const split = () =>
    measureWith((store) => new LineTailer({ store, kvPrefix: droppedKey('') }).readNewLines(file, () => {}));
  const scan = () =>
    measureWith((store) => new AgentCollector({ store, dir: sessionsDir, source: CODEX_SOURCE }).scan());
  // The first run also fills the system's file cache.
  await split();
  const splitMs = [await split()];
  const scanMs = [await scan()];
  splitMs.push(await split());
  scanMs.push(await scan());
  rmSync(sessionsDir, { recursive: true });
  const what = `A scan of ${megabytes} MB of Codex tool output`;
  printRatio(what, Math.min(...scanMs), 'splitting it into lines', Math.min(...splitMs), 2);
}

async function importHistory(store: SqliteStore, projectsDir: string): Promise<void> {
  const calls: Record<string, number> = {};
  const claude = new AgentCollector({ store: countCalls(store, calls), dir: projectsDir, source: CLAUDE_SOURCE });
  const delay = monitorEventLoopDelay({ resolution: 1 });
  delay.enable();
  const { bytesRead, filesRead } = await claude.scan();
  delay.disable();
  const read = `${(bytesRead / MIB).toFixed(0)} MB of ${filesRead} transcripts in ${calls['transaction']} commits`;
  printRatio(`The longest stall while importing ${read}`, delay.max / 1e6, 'the 100 ms allowed', 100, 1);
}

async function scanUnchanged(store: SqliteStore, projectsDir: string): Promise<void> {
  let reads = 0;
  const fs = new (class extends LocalFs {
    override read(...args: Parameters<LocalFs['read']>) {
      reads += 1;
      return super.read(...args);
    }
  })();
  const calls: Record<string, number> = {};
  const claude = new AgentCollector({ store: countCalls(store, calls), dir: projectsDir, source: CLAUDE_SOURCE, fs });
  // The first scan after a start checks the version of every state and loads every position.
  await claude.scan();
  for (const name of Object.keys(calls)) delete calls[name];
  reads = 0;
  const scanMs = await measureAsync(() => claude.scan());
  const files = Array.from({ length: SESSIONS }, (_, i) => transcriptPath(projectsDir, i));
  const statMs = await measureAsync(async () => {
    for (const file of files) await localFs.stat(file);
  });
  const statements = Object.values(calls).reduce((sum, count) => sum + count, 0);
  const what = `A scan of ${SESSIONS} unchanged transcripts with ${reads} reads and ${statements} store calls`;
  printRatio(what, scanMs, 'one stat of each', statMs, 4);
}

/** The retention comes first, and finds nothing at most starts. Then an agent goes on. */
async function startWithHistory(store: SqliteStore, projectsDir: string): Promise<void> {
  const claude = new AgentCollector({ store, dir: projectsDir, source: CLAUDE_SOURCE });
  appendFileSync(transcriptPath(projectsDir, 1), `${exchange(1, dayMs(DAYS - 1), 1, 0).join('\n')}\n`);
  const steps = {
    'the retention looks at': () => claude.pruneBefore(beginMs),
    'a scan finds a new line beside': () => claude.scan(),
  };
  for (const [what, step] of Object.entries(steps)) {
    const stallMs = await longestStallMs(step);
    printRatio(`The longest stall while ${what} ${SESSIONS} sessions`, stallMs, 'the 100 ms allowed', 100, 1);
  }
}

function reportUsage(store: SqliteStore, projectsDir: string): void {
  const claude = new AgentCollector({ store, dir: projectsDir, source: CLAUDE_SOURCE });
  const [fromMs, toMs] = [dayMs(0), dayMs(DAYS)];
  const sessions = claude.getSessions(fromMs, toMs);
  const states = claude.getStates();
  const report = () =>
    queryAgentUsageReports(
      {
        store,
        sessions,
        usage: usageSourcesFromStates(states.map((state) => ({ sourceId: 'local', agent: 'claude-code', state }))),
        repos: [],
        ranges: [{ beginMs: fromMs, endMs: toMs }],
        catalogFromMs: fromMs,
        catalogToMs: toMs,
        subscriptions: [{ agent: 'claude-code', label: '', monthlyUsd: 100 }],
        nowMs: toMs,
      },
      [['day', 'session']],
    );
  const [first] = report();
  const what = `The usage of ${sessions.length} sessions over ${DAYS} days in ${first?.groups.length} groups`;
  printRatio(what, measureMs(report), 'the 500 ms allowed', 500, 1);
}

function writeRollout(file: string, megabytes: number): void {
  mkdirSync(path.dirname(file), { recursive: true });
  const lines = Array.from({ length: 20 }, (_, i) =>
    JSON.stringify({
      timestamp: new Date(beginMs + i * 1000),
      type: 'response_item',
      payload: { type: 'function_call_output', output: `line ${i} of "src/äöü.ts"\n`.repeat(200 * (i + 1)) },
    }),
  );
  const text = Buffer.from(`${lines.join('\n')}\n`);
  const output = openSync(file, 'w');
  for (let written = 0; written < megabytes * MIB; written += text.length) writeSync(output, text);
  closeSync(output);
}

/** Sessions of 40 prompts over two hours, every fifth with attachments, and one that runs for two months. */
function writeTranscripts(projectsDir: string): void {
  const attachment = JSON.stringify({ type: 'attachment', text: 'x'.repeat(60_000) });
  for (let i = 0; i < SESSIONS; i += 1) {
    const sessionMs = beginMs + Math.floor((i / SESSIONS) * DAYS) * 86_400_000 + (i % 9) * 3_600_000;
    const lines = exchange(i, sessionMs, i === 0 ? 6_000 : 40, i === 0 ? 900_000 : 180_000);
    if (i % 5 === 0) lines.push(...Array.from({ length: 10 }, () => attachment));
    mkdirSync(path.dirname(transcriptPath(projectsDir, i)), { recursive: true });
    // A history lies on the disk. Else a commit of the import would wait while the system writes this gigabyte out.
    writeFileSync(transcriptPath(projectsDir, i), `${lines.join('\n')}\n`, { flush: true });
  }
}

function transcriptPath(projectsDir: string, index: number): string {
  return path.join(projectsDir, `project-${index % 40}`, `session-${index}.jsonl`);
}

function exchange(session: number, fromMs: number, prompts: number, everyMs: number): string[] {
  const content = [{ type: 'text', text: 'y'.repeat(2_000) }];
  return Array.from({ length: prompts }, (_, i) => {
    const timestamp = new Date(fromMs + i * everyMs);
    const usage = { input_tokens: 3, output_tokens: 200 + i, cache_read_input_tokens: 50_000 };
    const message = { id: `m-${session}-${i}`, model: 'claude-opus-5', content, usage };
    return [
      { type: 'user', timestamp, cwd: `/work/project-${session % 40}`, message: { content: 'next step' } },
      { type: 'assistant', timestamp: new Date(timestamp.getTime() + 60_000), message },
    ].map((line) => JSON.stringify({ ...line, uuid: randomUUID() }));
  }).flat();
}

function countCalls(store: SignalStore, calls: Record<string, number>): SignalStore {
  return new Proxy(store, {
    get(target, name) {
      const value: unknown = Reflect.get(target, name, target);
      if (typeof value !== 'function') return value;
      return (...args: unknown[]) => {
        calls[String(name)] = (calls[String(name)] ?? 0) + 1;
        return value.apply(target, args);
      };
    },
  });
}

async function measureAsync(run: () => Promise<unknown>): Promise<number> {
  const begin = performance.now();
  await run();
  return performance.now() - begin;
}
