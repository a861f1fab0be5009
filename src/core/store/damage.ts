import { readFileSync, writeFileSync } from 'node:fs';
import Database from 'better-sqlite3';

// Damages a closed database the way a hard restart does, so that the recovery can be tried for real. Never used while
// recording.

const MIN_PAGES = 20;
const INTERIOR_INDEX_PAGE = 0x02;
const LEAF_INDEX_PAGE = 0x0a;
const MAX_INDEX_DEPTH = 10;

export interface DamageOptions {
  /** The page, counted from 1, whose copy overwrites others. */
  readonly donorPage?: number;
  /** Where pages are overwritten and where they are zeroed, as fractions of the page count. */
  readonly duplicateFrom?: number;
  readonly duplicateTo?: number;
  readonly zeroFrom?: number;
  readonly zeroTo?: number;
}

export interface Damage {
  readonly pageSize: number;
  readonly pages: number;
  readonly duplicated: number;
  readonly zeroed: number;
}

function readPageSize(file: Buffer): number {
  const size = file.readUInt16BE(16);
  return size === 1 ? 65_536 : size;
}

/** Turns a band of pages into nonsense. The header stays, and most rows can still be read one by one. */
export function corruptDatabaseFile(dbPath: string, options: DamageOptions = {}): Damage {
  const { donorPage = 5, duplicateFrom = 0.4, duplicateTo = 0.55, zeroFrom = 0.6, zeroTo = 0.62 } = options;
  const file = readFileSync(dbPath);
  const pageSize = readPageSize(file);
  const pages = Math.floor(file.length / pageSize);
  if (pages < MIN_PAGES) {
    throw new Error(`${dbPath} has only ${pages} page(s) of ${pageSize} bytes; seed more rows before corrupting it`);
  }
  const overwrite = (from: number, to: number, content: Buffer): number => {
    for (let index = from; index < to; index++) content.copy(file, index * pageSize);
    return Math.max(0, to - from);
  };
  const donor = Buffer.from(file.subarray((donorPage - 1) * pageSize, donorPage * pageSize));
  const duplicated = overwrite(Math.floor(pages * duplicateFrom), Math.floor(pages * duplicateTo), donor);
  const zeroEnd = Math.min(Math.floor(pages * zeroTo) + 1, pages);
  const zeroed = overwrite(Math.floor(pages * zeroFrom), zeroEnd, Buffer.alloc(pageSize));
  writeFileSync(dbPath, file);
  return { pageSize, pages, duplicated, zeroed };
}

export interface IndexDamageOptions {
  readonly indexName?: string;
  /** Entries that the index loses. */
  readonly hide?: number;
}

export interface IndexDamage {
  readonly page: number;
  readonly cellsBefore: number;
  readonly hidden: number;
}

/** Makes an index miss entries of its table without breaking a page. */
export function corruptIndexEntryCount(dbPath: string, options: IndexDamageOptions = {}): IndexDamage {
  const { indexName = 'sqlite_autoindex_signals_1', hide = 5 } = options;
  const root = indexRoot(dbPath, indexName);
  const file = readFileSync(dbPath);
  const page = leftmostLeaf(file, root, dbPath);
  const cellCountAt = (page - 1) * readPageSize(file) + 3;
  const cellsBefore = file.readUInt16BE(cellCountAt);
  if (cellsBefore <= hide) {
    throw new Error(`index leaf page ${page} holds only ${cellsBefore} entries; seed more rows`);
  }
  file.writeUInt16BE(cellsBefore - hide, cellCountAt);
  writeFileSync(dbPath, file);
  return { page, cellsBefore, hidden: hide };
}

function indexRoot(dbPath: string, indexName: string): number {
  const db = new Database(dbPath, { readonly: true });
  try {
    const root = db.prepare("SELECT rootpage FROM sqlite_master WHERE type = 'index' AND name = ?").pluck();
    const page = root.get(indexName);
    if (typeof page !== 'number') throw new Error(`${dbPath} has no index ${indexName}`);
    return page;
  } finally {
    db.close();
  }
}

function leftmostLeaf(file: Buffer, root: number, dbPath: string): number {
  const pageSize = readPageSize(file);
  let page = root;
  for (let depth = 0; depth < MAX_INDEX_DEPTH; depth++) {
    const start = (page - 1) * pageSize;
    const type = file.readUInt8(start);
    if (type === LEAF_INDEX_PAGE) return page;
    if (type !== INTERIOR_INDEX_PAGE) throw new Error(`page ${page} of ${dbPath} is not an index page (type ${type})`);
    // The first cell of an interior page begins with the number of its left child.
    const firstCell = file.readUInt16BE(start + 12);
    page = file.readUInt32BE(start + firstCell);
  }
  throw new Error(`no index leaf found below page ${root} of ${dbPath}`);
}
