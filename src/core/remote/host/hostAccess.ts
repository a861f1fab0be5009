import type { RemoteHost } from '../../../shared/config/remoteHosts.js';
import type { Clock } from '../../../shared/model/clock.js';
import type { SignalStore } from '../../store/contract.js';
import type { RemoteFs } from '../remoteFs.js';
import type { CountingExecutor } from './countingExecutor.js';

/** What the parts of one host share. */
export interface HostAccess {
  readonly config: RemoteHost;
  /** The host's own view of the store. */
  readonly store: SignalStore;
  readonly clock: Clock;
  readonly executor: CountingExecutor;
  readonly fs: RemoteFs;
  /** The home folder over there. Connects when it is not known yet. */
  home(): Promise<string>;
}
