// What the probes hold the day view to. These repeat the page's own constants on purpose: a probe that imported those
// would follow every mistake in them.

export const FENSTER_COLUMN_PX = 32;
export const FENSTER_BAR_PX = 26;
export const FENSTER_TRACK_MIN_PX = 110;
export const COLUMN_TRACK_MIN_PX = 72;
export const APPS_MAX_COLUMNS = 8;

export const MIN_ZOOM_HOUR_PX = 26;
/** A new name would lose every user's zoom. */
export const ZOOM_STORAGE_KEY = 'ov.today.zoom.v1';
export const SNAP_GRID_MINUTES = 5;

export const FILES_BOX_ROWS = 14;
export const BURSTS_BOX_ROWS = 8;
export const PANEL_ROW_LIMIT = { initial: 10, step: 1, min: 1, quiet: 10 } as const;
export const KEYWORD_LIMIT_DEFAULT = 30;
export const KEYWORD_LIMIT_STEP = 10;
