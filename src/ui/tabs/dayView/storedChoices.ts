import { DEFAULT_OVERVIEW_RASTER, OVERVIEW_RASTERS, type OverviewRaster } from '../../../shared/day/dayOverview.js';
import { normalizeKeywordLimit } from '../../../shared/day/keywordCloud.js';
import { normalizeRowLimit, type RowLimitSpec } from '../../../shared/day/rowLimit.js';
import { readStored, readStoredNumber, readStoredRecord, writeStored } from '../../shared/storage.js';
import {
  KEYWORD_LIMIT_STORAGE_KEY,
  PANEL_WIDTH_STORAGE_KEY,
  ROW_LIMIT_STORAGE_KEYS,
  ZOOM_STORAGE_KEY,
} from './constants.js';
import type { DayMode, ZoomMode } from './viewState.js';

// What the user chose in the day view, across restarts.

const HELP_INTRO_KEY = 'ov.today.helpIntro.v1';
const MODE_KEY = 'ov.today.mode.v1';
const PANEL_FOLDS_KEY = 'ov.today.panelFolds.v1';
const OVERVIEW_LAYOUT_KEY = 'ov.today.overviewLayout.v1';
const OVERVIEW_RASTER_KEY = 'ov.today.overviewRaster.v1';
const OVERVIEW_PANE_KEY = 'ov.today.overviewPane.v1';
const OVERVIEW_ASK_KEY = 'ov.today.overviewAsk.v1';
const AI_DETAILS_KEY = 'ov.today.aiDetails.v1';
const FENSTER_COLLAPSED_KEY = 'ov.today.fensterCollapsed.v1';
const COLLAPSED_WORKSPACES_KEY = 'ov.today.collapsedWorkspaces.v1';

export function readZoomMode(): ZoomMode {
  const stored = readStored(ZOOM_STORAGE_KEY);
  return stored === 'day' ? stored : (readStoredNumber(ZOOM_STORAGE_KEY) ?? 'auto');
}

export function writeZoomMode(mode: ZoomMode): void {
  writeStored(ZOOM_STORAGE_KEY, String(mode));
}

/** Null for the automatic width. */
export function readPanelWidth(): number | null {
  return readStoredNumber(PANEL_WIDTH_STORAGE_KEY);
}

export function writePanelWidth(width: number | null): void {
  writeStored(PANEL_WIDTH_STORAGE_KEY, width === null ? null : String(width));
}

/** The ids of the folded sections of the right panel. */
export function readFoldedSections(): string[] {
  return textsOf(readStoredRecord(PANEL_FOLDS_KEY)['folded']);
}

export function writeFoldedSections(ids: ReadonlySet<string>): void {
  writeStored(PANEL_FOLDS_KEY, JSON.stringify({ folded: [...ids] }));
}

export function readKeywordLimit(): number {
  return normalizeKeywordLimit(readStoredNumber(KEYWORD_LIMIT_STORAGE_KEY));
}

export function writeKeywordLimit(limit: number): void {
  writeStored(KEYWORD_LIMIT_STORAGE_KEY, String(limit));
}

export function readRowLimit(list: keyof typeof ROW_LIMIT_STORAGE_KEYS, spec: RowLimitSpec): number {
  return normalizeRowLimit(readStoredNumber(ROW_LIMIT_STORAGE_KEYS[list]), spec);
}

export function writeRowLimit(list: keyof typeof ROW_LIMIT_STORAGE_KEYS, limit: number): void {
  writeStored(ROW_LIMIT_STORAGE_KEYS[list], String(limit));
}

export function readDayMode(): DayMode {
  return readStored(MODE_KEY) === 'details' ? 'details' : 'simple';
}

export function writeDayMode(mode: DayMode): void {
  writeStored(MODE_KEY, mode);
}

export type OverviewLayout = 'themen' | 'ablauf';

export function readOverviewLayout(): OverviewLayout {
  return readStored(OVERVIEW_LAYOUT_KEY) === 'themen' ? 'themen' : 'ablauf';
}

export function writeOverviewLayout(layout: OverviewLayout): void {
  writeStored(OVERVIEW_LAYOUT_KEY, layout);
}

export function readOverviewRaster(): OverviewRaster {
  const stored = readStored(OVERVIEW_RASTER_KEY);
  return OVERVIEW_RASTERS.find((raster) => String(raster) === stored) ?? DEFAULT_OVERVIEW_RASTER;
}

export function writeOverviewRaster(raster: OverviewRaster): void {
  writeStored(OVERVIEW_RASTER_KEY, String(raster));
}

let isOverviewPaneCollapsedByDefault = false;

/** The fold of the overview's side pane until the user has chosen one. */
export function setOverviewPaneDefaultCollapsed(isCollapsed: boolean): void {
  isOverviewPaneCollapsedByDefault = isCollapsed;
}

export function readOverviewPaneCollapsed(): boolean {
  const stored = readStored(OVERVIEW_PANE_KEY);
  return stored === null ? isOverviewPaneCollapsedByDefault : stored === 'collapsed';
}

export function writeOverviewPaneCollapsed(isCollapsed: boolean): void {
  writeStored(OVERVIEW_PANE_KEY, isCollapsed ? 'collapsed' : 'shown');
}

export function readOverviewAskOpen(): boolean {
  return readStored(OVERVIEW_ASK_KEY) !== 'closed';
}

export function writeOverviewAskOpen(isOpen: boolean): void {
  writeStored(OVERVIEW_ASK_KEY, isOpen ? 'open' : 'closed');
}

/** Whether the offer of the key to symbols was answered. */
export function readHelpIntroDone(): boolean {
  return readStored(HELP_INTRO_KEY) === 'done';
}

export function writeHelpIntroDone(): void {
  writeStored(HELP_INTRO_KEY, 'done');
}

export function readAiDetails(): boolean {
  return readStored(AI_DETAILS_KEY) === 'true';
}

export function writeAiDetails(isShown: boolean): void {
  writeStored(AI_DETAILS_KEY, String(isShown));
}

/** Whether all applications share one column. */
export function readFensterCollapsed(): boolean {
  return readStored(FENSTER_COLLAPSED_KEY) === 'true';
}

export function writeFensterCollapsed(isCollapsed: boolean): void {
  writeStored(FENSTER_COLLAPSED_KEY, String(isCollapsed));
}

/** The keys of the agent workspaces whose sessions share one column. */
export function readCollapsedWorkspaces(): Set<string> {
  return new Set(textsOf(readJson(COLLAPSED_WORKSPACES_KEY)));
}

export function writeCollapsedWorkspaces(keys: ReadonlySet<string>): void {
  writeStored(COLLAPSED_WORKSPACES_KEY, JSON.stringify([...keys]));
}

function readJson(key: string): unknown {
  try {
    return JSON.parse(readStored(key) ?? 'null');
  } catch {
    // Somebody else's text counts as nothing stored.
    return null;
  }
}

function textsOf(list: unknown): string[] {
  return Array.isArray(list) ? list.filter((item) => typeof item === 'string') : [];
}
