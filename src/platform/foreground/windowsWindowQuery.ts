import { describeProcess, processOfWindow } from '../../win32/processes.js';
import { GetForegroundWindow, titleOf, windowsIn } from '../../win32/windowList.js';
import type { WindowQuery } from './windowQuery.js';

/** Applications from the store live in a frame that belongs to this program of the system. */
const FRAME_HOST = 'applicationframehost.exe';

/** Asks the system itself; none of these calls waits for the program in front. */
export const windowsWindowQuery: WindowQuery = async () => {
  const window = GetForegroundWindow();
  const ownerId = window === null ? 0 : processOfWindow(window);
  if (ownerId === 0) return null;
  const owner = describeProcess(ownerId);
  const contentId = owner.name.toLowerCase() === FRAME_HOST ? guestIn(window, ownerId) : undefined;
  const { name, path } = contentId === undefined ? owner : describeProcess(contentId);
  return { processId: contentId ?? ownerId, processName: name.replace(/\.exe$/i, ''), path, title: titleOf(window) };
};

/** The first other process with a window inside the frame. */
function guestIn(frame: bigint | null, hostId: number): number | undefined {
  return windowsIn(frame)
    .map(processOfWindow)
    .find((processId) => processId !== 0 && processId !== hostId);
}
