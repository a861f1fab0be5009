import { AnalyticsService } from '../../core/analytics/analyticsService.js';
import { validateRenderReport } from '../../core/ipc/windowRequests.js';
import { configSourceLabels } from '../../shared/config/recordingSetup.js';
import { assistantChannels } from './assistantChannels.js';
import { boardChannels } from './boardChannels.js';
import { ChannelFrame } from './channelFrame.js';
import { configChannels } from './configChannels.js';
import { ConfigWriter } from './configWriter.js';
import { dataChannels } from './dataChannels.js';
import { dayChannels } from './dayChannels.js';
import { desktopChannels } from './desktopChannels.js';
import type { Analytics, IpcContext, TrackerHandlers } from './ipcContext.js';
import { pairingChannels } from './pairingChannels.js';
import { recordingChannels } from './recordingChannels.js';
import { remoteChannels } from './remoteChannels.js';
import { startChannels } from './startChannels.js';

/** Answers the main window from now on; the function it answers ends that. */
export function registerIpcHandlers(context: IpcContext): () => void {
  const { onRendered, remoteSettings, shell } = context;
  const config = new ConfigWriter(context.host);
  const analytics = context.analytics ?? createAnalytics(context);
  const handlers: TrackerHandlers = {
    ...startChannels(context, config),
    ...dayChannels(context, analytics),
    ...pairingChannels(context, config),
    ...configChannels(context, config),
    ...dataChannels({ ...context, analytics }, config),
    ...desktopChannels(context),
    ...recordingChannels(context),
    ...remoteChannels({ ...context, analytics }, config),
    ...assistantChannels(context),
    ...boardChannels(context),
  };

  const frame = new ChannelFrame({ ...context, channels: shell.channels, platform: shell.app.platform });
  for (const [channel, answer] of Object.entries(handlers)) frame.handle(channel, answer);
  frame.on('tracker:rendered', (payload) => {
    const report = validateRenderReport(payload);
    if (report.ok) onRendered?.(report.value);
  });

  return () => {
    frame.remove();
    analytics.clear();
    remoteSettings?.closeAll();
  };
}

function createAnalytics({ host, nowMs = Date.now, repos, sourceLabels }: IpcContext): Analytics {
  return new AnalyticsService({
    runtime: () => host.use((runtime) => runtime),
    repos: (runtime) => repos?.() ?? runtime.repositories(),
    nowMs,
    sourceLabels: (id) => (sourceLabels ?? configSourceLabels(host.config))(id),
    remoteHostIds: () => host.config.remote.hosts.map(({ id }) => id),
  });
}
