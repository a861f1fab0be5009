import { readTool } from '../tools.js';
import { parseWindow, type WindowQuery } from './windowQuery.js';

const OSASCRIPT = '/usr/bin/osascript';

const CHECK_PERMISSION_ARG = 'check-permission';

/** Reads the foremost application and its first ordinary window. */
export const MAC_WINDOW_SCRIPT = `
ObjC.import('AppKit');
ObjC.import('CoreGraphics');
function isRefused() {
  try {
    // The bridge does not know this function by itself.
    ObjC.bindFunction('CGPreflightScreenCaptureAccess', ['bool', []]);
    return !$.CGPreflightScreenCaptureAccess();
  } catch (error) {
    // The window can be read without knowing.
    return false;
  }
}
function run(args) {
  if (args[0] === '${CHECK_PERMISSION_ARG}' && isRefused()) {
    throw new Error('reading window titles requires the screen recording permission');
  }
  const app = $.NSWorkspace.sharedWorkspace.frontmostApplication;
  if (app.isNil()) return JSON.stringify({ window: null });
  const visible = $.kCGWindowListOptionOnScreenOnly | $.kCGWindowListExcludeDesktopElements;
  const list = ObjC.deepUnwrap(ObjC.castRefToObject($.CGWindowListCopyWindowInfo(visible, $.kCGNullWindowID)));
  const processId = app.processIdentifier;
  const front = list.find((each) => each.kCGWindowOwnerPID === processId && each.kCGWindowLayer === 0);
  if (!front) return JSON.stringify({ window: null });
  const path = app.executableURL.isNil() ? '' : ObjC.unwrap(app.executableURL.path);
  const name = path.slice(path.lastIndexOf('/') + 1);
  const bundleId = ObjC.unwrap(app.bundleIdentifier);
  return JSON.stringify({ window: { title: front.kCGWindowName, owner: { processId, name, path, bundleId } } });
}`;

/** For runs from the sources without the native helper; a script per read is slow, but needs nothing built. */
export const macWindowQuery: WindowQuery = async (options) => {
  const args = options?.screenRecordingPermission ? [CHECK_PERMISSION_ARG] : [];
  const answer = await readTool(OSASCRIPT, ['-l', 'JavaScript', '-e', MAC_WINDOW_SCRIPT, ...args], {
    timeoutMs: 4000,
    maxBytes: 1024 * 1024,
  });
  return parseWindow('osascript', answer);
};
