import type { RemoteTestResult, RepoSuggestion, RootCheck } from '../../../../shared/bridge/remote.js';
import type { RemoteHost } from '../../../../shared/config/remoteHosts.js';
import type { SettingsFrame } from '../frame.js';
import type { LiveParts } from './liveParts.js';
import type { Outcome } from './outcome.js';

/** What a machine has answered. It outlives every drawing and goes with its host. */
export interface HostAnswers {
  test?: Outcome<RemoteTestResult>;
  suggestions?: Outcome<readonly RepoSuggestion[]>;
  /** By folder. */
  readonly rootChecks: Map<string, Outcome<RootCheck>>;
  /** The one check that waits for the end of the typing. */
  rootTimer?: ReturnType<typeof setTimeout>;
}

/** What the cards of one host are drawn from. */
export interface HostView {
  readonly frame: SettingsFrame;
  readonly live: LiveParts;
  /** In the working copy of this drawing. Whatever waited finds it again with `currentHost`. */
  readonly host: RemoteHost;
  /** Of the host in the configuration. */
  readonly path: string;
  readonly answers: HostAnswers;
}

/** A save replaces the hosts of the working copy, and the user may have taken this one out meanwhile. */
export function currentHost({ frame, host }: HostView): RemoteHost | undefined {
  return frame.config.remote.hosts.find(({ id, sshAlias }) => id === host.id && sshAlias === host.sshAlias);
}
