// Widths and heights are CSS pixels.

/** The hour labels, with the zoom buttons in their head. */
export const TIME_COLUMN_PX = 52;
export const AKTIV_TRACK_PX = 54;
/** The note glyph and the thin bars of notes with an end beside it. */
export const NOTES_TRACK_PX = 44;
/** On a day without a connected network; else the track is as wide as its sub-columns. */
export const WIFI_TRACK_PX = 44;
export const SSH_TRACK_PX = 40;
/** The narrowest track of sub-columns: its head still holds an agent's logo and name. */
export const COLUMN_TRACK_MIN_PX = 72;
/** One sub-column of any track, with its bars and the name band above them. */
export const FENSTER_COLUMN_PX = 32;
/** The narrowest Fenster track with one sub-column per application: its name still fits its head. */
export const FENSTER_TRACK_MIN_PX = 110;
/** The share of the free width that the Fenster track takes on a day without a window, and where it starts from. */
export const FENSTER_TRACK_GROW = 1;
export const FENSTER_TRACK_BASIS_PX = 300;
/** The tallest name band of a sub-column; a longer name ends in an ellipsis. */
export const FENSTER_BAND_MAX_PX = 150;
/** Applications with a sub-column of their own; all others share one. */
export const APPS_MAX_COLUMNS = 8;

/** The free room on either side of a session or window bar in its sub-column. */
export const SESSION_BAR_GAP_PX = 3;
/** The shortest bar, so that a window of a few seconds stays visible. */
export const MIN_BAR_PX = 3;
/** Two windows of one application closer than this on screen become one bar. */
export const WINDOW_JOIN_PX = 4;
/** How far a file bar stands in on either side, so that it reads narrower than a folder's. */
export const FILE_BAR_INSET_PX = 3;
/** The distance between the bars of overlapping notes. */
export const NOTE_SPAN_PITCH_PX = 7;
/** The shortest SSH bar that shows the name of its terminal. */
export const SSH_LABEL_MIN_PX = 34;
/** The files that a folder's tooltip lists before it only counts the rest. */
export const MAX_TOOLTIP_FILES = 12;
/** The colour of a Git mark or a note that belongs to no context of the day. */
export const GIT_NEUTRAL_COLOUR = 'var(--muted)';
/** Input that ended this long ago at most counts as still going on: it is written every minute. */
export const LIVE_EDGE_MS = 120_000;

/** The largest hour height that fitting the whole day gives. */
export const MAX_AUTO_HOUR_PX = 96;
/** The height of the axis while it cannot be measured. */
export const FALLBACK_SCROLL_PX = 560;
/** What the widest right panel leaves the timeline. */
export const TIMELINE_WIDTH_MIN = 420;
/** How long reports of a new size are collected before the axis answers them. */
export const RESIZE_DEBOUNCE_MS = 150;
/** How far above its first activity a past day opens. */
export const SCROLL_LEAD_MINUTES = 60;
/** How far above now today opens. */
export const SCROLL_TODAY_LEAD_MINUTES = 120;
/**
 * Signals that never say where the activity of a day lies: a machine runs through the night and stays connected, and a
 * terminal may stay logged in for days.
 */
export const NON_SPANNING_TYPES: ReadonlySet<string> = new Set([
  'computer.active',
  'session.locked',
  'wifi.connected',
  'wifi.scan',
  'ssh.session',
]);

/** How far a pointer travels before a press in the time column becomes the drag of a range. */
export const DRAG_START_PX = 3;
/** The room under the "?" from which the key to symbols stays below it and scrolls. */
export const HELP_MIN_BELOW_PX = 240;
/** How long the search of the right panel waits after the last key. */
export const PANEL_SEARCH_DELAY_MS = 200;
/** The wheel delta that makes one step of Ctrl and wheel over a section: a notch of a mouse wheel is 100. */
export const PANEL_WHEEL_STEP_DELTA = 50;
/** The stretches of work that an open file row lists before it only counts the rest. */
export const MAX_FILE_STRETCHES = 8;
/** Keys that the file tree answers itself, so that its box does not also scroll under them. */
export const TREE_KEYS: ReadonlySet<string> = new Set([
  'ArrowDown',
  'ArrowUp',
  'ArrowLeft',
  'ArrowRight',
  'Home',
  'End',
  ' ',
  'Enter',
]);

export const ZOOM_STORAGE_KEY = 'ov.today.zoom.v1';
export const PANEL_WIDTH_STORAGE_KEY = 'ov.today.draftWidth.v1';
export const KEYWORD_LIMIT_STORAGE_KEY = 'ov.today.keywordLimit.v1';
export const ROW_LIMIT_STORAGE_KEYS = {
  titles: 'ov.today.titlesLimit.v1',
  apps: 'ov.today.appsLimit.v1',
  wifi: 'ov.today.wifiLimit.v1',
} as const;
