import { validateRenderReport } from '../../core/ipc/windowRequests.js';
import { assistantChannels } from './assistantChannels.js';
import { boardChannels } from './boardChannels.js';
import { ChannelFrame } from './channelFrame.js';
import { configChannels } from './configChannels.js';
import { ConfigWriter } from './configWriter.js';
import { dataChannels } from './dataChannels.js';
import { dayChannels } from './dayChannels.js';
import { desktopChannels } from './desktopChannels.js';
import type { IpcContext, TrackerHandlers } from './ipcContext.js';
import { pairingChannels } from './pairingChannels.js';
import { recordingChannels } from './recordingChannels.js';
import { remoteChannels } from './remoteChannels.js';
import { startChannels } from './startChannels.js';

/** Answers the main window from now on; the function it answers ends that. */
export function registerIpcHandlers(context: IpcContext): () => void {
  const { onRendered, remoteSettings, shell } = context;
  const config = new ConfigWriter(context.host);
  const handlers: TrackerHandlers = {
    ...startChannels(context, config),
    ...dayChannels(context),
    ...pairingChannels(context, config),
    ...configChannels(context, config),
    ...dataChannels(context, config),
    ...desktopChannels(context),
    ...recordingChannels(context),
    ...remoteChannels(context, config),
    ...assistantChannels(context),
    ...boardChannels(context),
  };

  const frame = new ChannelFrame({ ...context, channels: shell.channels });
  for (const [channel, answer] of Object.entries(handlers)) frame.handle(channel, answer);
  frame.on('tracker:rendered', (payload) => {
    const report = validateRenderReport(payload);
    if (report.ok) onRendered?.(report.value);
  });

  return () => {
    frame.remove();
    remoteSettings?.closeAll();
  };
}
