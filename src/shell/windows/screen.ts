import koffi from 'koffi';
import { type Handle, library, user32 } from '../../win32/library.js';
import type { Point, Rect, ShellScreen } from '../contract.js';

koffi.struct('POINT', { x: 'int', y: 'int' });
koffi.struct('RECT', { left: 'int', top: 'int', right: 'int', bottom: 'int' });
const MONITORINFO = koffi.struct('MONITORINFO', { cbSize: 'uint32', whole: 'RECT', work: 'RECT', flags: 'uint32' });
koffi.proto('int MonitorProc(void *monitor, void *context, void *box, intptr_t data)');

const SetProcessDpiAwarenessContext = user32('int SetProcessDpiAwarenessContext(intptr_t context)');
const EnumDisplayMonitors = user32(
  'int EnumDisplayMonitors(void *context, void *clip, MonitorProc *take, intptr_t data)',
);
const GetMonitorInfoW = user32('int GetMonitorInfoW(void *monitor, _Inout_ MONITORINFO *info)');
const GetCursorPos = user32('int GetCursorPos(_Out_ POINT *point)');
const GetDpiForMonitor = library('shcore.dll')(
  'int GetDpiForMonitor(void *monitor, int kind, _Out_ uint32 *across, _Out_ uint32 *down)',
);

const PER_MONITOR_AWARE_V2 = -4;
const MONITORINFOF_PRIMARY = 1;
const PLAIN_DPI = 96;

/** In the pixels of the device. */
interface Edges {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

export interface Monitor {
  readonly whole: Edges;
  readonly work: Edges;
  readonly scale: number;
}

/** For a session that has no display at the moment, such as a remote one that was left. */
const NO_EDGES: Edges = { left: 0, top: 0, right: 1280, bottom: 720 };
const NO_MONITOR: Monitor = { whole: NO_EDGES, work: NO_EDGES, scale: 1 };

/** Has the system tell true pixels, and draw icon, menu and dialogs sharp on every display. Before the first window. */
export function followDisplayScales(): void {
  SetProcessDpiAwarenessContext(PER_MONITOR_AWARE_V2);
}

export const windowsScreen: ShellScreen = {
  pointer() {
    const all = monitors();
    const [primary] = all;
    const point = { x: primary.whole.right / 2, y: primary.whole.bottom / 2 };
    const asked = { ...point };
    // Fails while the session is locked.
    const { x, y } = GetCursorPos(asked) ? asked : point;
    const under = all.find(({ whole }) => x >= whole.left && x < whole.right && y >= whole.top && y < whole.bottom);
    return toCssPoint({ x, y }, under ?? primary, primary);
  },
  workAreas() {
    const all = monitors();
    return all.map((monitor) => workAreaOf(monitor, all[0]));
  },
  frontWindow: () => Promise.reject(new Error('only an X display tells the shell of the window in front')),
};

export function workAreaOf(monitor: Monitor, primary: Monitor): Rect {
  const { work, scale } = monitor;
  return {
    ...toCssPoint({ x: work.left, y: work.top }, monitor, primary),
    width: Math.round((work.right - work.left) / scale),
    height: Math.round((work.bottom - work.top) / scale),
  };
}

/**
 * As the browser counts: every display shrinks by its own scale and keeps touching the primary one. So what lies to the
 * right or below begins where the primary's scale puts it, and what lies to the left or above where its own does.
 */
function toCssPoint({ x, y }: Point, { whole, scale }: Monitor, primary: Monitor): Point {
  const along = (value: number, start: number) =>
    Math.round(start / (start < 0 ? scale : primary.scale) + (value - start) / scale);
  return { x: along(x, whole.left), y: along(y, whole.top) };
}

/** The primary one first. */
function monitors(): readonly [Monitor, ...Monitor[]] {
  const found: Monitor[] = [];
  const take = (handle: Handle) => {
    const info = { cbSize: koffi.sizeof(MONITORINFO), whole: { ...NO_EDGES }, work: { ...NO_EDGES }, flags: 0 };
    if (!GetMonitorInfoW(handle, info)) return 1;
    const dpi: [number] = [0];
    const scale = GetDpiForMonitor(handle, 0, dpi, [0]) === 0 ? dpi[0] / PLAIN_DPI : 1;
    found.splice(info.flags & MONITORINFOF_PRIMARY ? 0 : found.length, 0, {
      whole: info.whole,
      work: info.work,
      scale,
    });
    return 1;
  };
  EnumDisplayMonitors(null, null, take, 0);
  const [primary = NO_MONITOR, ...others] = found;
  return [primary, ...others];
}
