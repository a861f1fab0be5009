import type { DemoDay } from '../../shared/bridge/status.js';
import { compareUnits } from '../../shared/day/compareText.js';
import type { Language } from '../../shared/i18n/texts.js';
import type { RepoInfo } from '../../shared/model/repo.js';
import { REMOTE_KV } from '../remote/remoteState.js';
import { createScopedStore } from '../remote/scopedStore.js';
import type { NoteStore, SignalStore } from '../store/contract.js';
import { droppedKey } from '../store/kvKeys.js';
import { SqliteStore } from '../store/sqliteStore.js';
import { localDayRange, placeDay } from './calendar.js';
import type { DemoRemoteHost } from './data/format.js';
import { loadDemo } from './data/loadDemo.js';
import { type ExpandedDay, expandScenario } from './expansion/expandScenario.js';
import { demoRepositories } from './expansion/workTrees.js';

export const DEMO_META_KV_KEY = droppedKey('demo.meta');

type DemoNoteStore = Pick<NoteStore, 'getNote' | 'deleteNote' | 'saveNote'>;

export interface SeedOptions {
  readonly demoDir: string;
  /** A day of the scenarios' week 0. */
  readonly anchor: string;
  /** Nothing is written after this moment. */
  readonly now?: number;
  readonly language?: Language;
  /** In place of the store, where that keeps notes itself. */
  readonly notes?: DemoNoteStore;
}

/** What runtime and window have to know of the days in the store. */
export interface DemoSeed {
  readonly repositories: readonly RepoInfo[];
  /** Those that have begun, by date. */
  readonly days: readonly DemoDay[];
  readonly device: string;
  readonly remoteHosts: readonly DemoRemoteHost[];
}

/** Writes the demo on top of what the store holds; nothing when the data are invalid. */
export async function seedDemo(store: SignalStore, options: SeedOptions): Promise<DemoSeed> {
  const { demoDir, anchor, now: nowMs = Date.now(), language = 'de', notes = asNoteStore(store) } = options;
  const { world, scenarios } = await loadDemo(demoDir, language);
  const begun = scenarios
    .map((scenario) => ({ scenario, date: placeDay(anchor, scenario.week, scenario.weekday) }))
    .filter(({ date }) => localDayRange(date).fromMs <= nowMs)
    .sort((a, b) => compareUnits(a.date, b.date));

  for (const { scenario, date } of begun) {
    const day = expandScenario(world, scenario, { date, nowMs, language });
    store.transaction(() => writeDay(day, store, notes));
  }
  // A connection would have left it there, and the day view needs it to read a folder below `~`.
  for (const { id, home } of world.remoteHosts) createScopedStore(store, id).kvSet(REMOTE_KV.home, home);

  const days = begun.map(({ scenario: { id, title, pitch, featured }, date }) => ({
    id,
    date,
    title,
    pitch,
    featured,
  }));
  const repositories = demoRepositories(world);
  store.kvSet(DEMO_META_KV_KEY, { version: 1, anchor, days, repositories });
  return { repositories, days, device: world.device, remoteHosts: world.remoteHosts };
}

/** Seeds a database file and closes it again, so that a runtime can open it. */
export async function seedDatabase(databasePath: string, options: SeedOptions): Promise<DemoSeed> {
  const store = SqliteStore.open(databasePath);
  try {
    return await seedDemo(store, options);
  } finally {
    store.close();
  }
}

function asNoteStore(store: SignalStore): DemoNoteStore | null {
  const keepsNotes = ['getNote', 'deleteNote', 'saveNote'].every((name) => name in store);
  return keepsNotes ? (store as SignalStore & DemoNoteStore) : null;
}

function writeDay(day: ExpandedDay, store: SignalStore, notes: DemoNoteStore | null): void {
  store.upsertMany(day.signals);
  for (const { kvKey, state } of day.sessions) store.kvSet(kvKey, state);
  for (const note of day.notes) {
    if (notes?.getNote(note.id)) notes.deleteNote(note.id);
    notes?.saveNote(note);
  }
}
