import { formatCount } from '../../../../shared/i18n/formatters.js';
import { t, tf } from '../../../../shared/i18n/texts.js';
import type { RemoteHostStatus } from '../../../../shared/model/trackerStatus.js';
import { el } from '../../../shared/elements.js';
import { attachHint } from '../../../shared/tooltip.js';
import { setText } from '../../../shared/update.js';
import { NOT_SAVED_YET } from '../navEntries.js';
import type { LiveParts } from './liveParts.js';

const READ_EVERY_MS = 4_000;

const BECOMES_ACTIVE = {
  de: 'Der Rechner wird mit „Speichern und übernehmen“ aktiv.',
  en: 'The machine becomes active with “Save and apply”.',
};
const REPOS = {
  de: (count: number) => `${formatCount(count)} ${count === 1 ? 'Repo' : 'Repos'}`,
  en: (count: number) => `${formatCount(count)} ${count === 1 ? 'repo' : 'repos'}`,
};

/** How the saved hosts are doing, read again and again while somebody can see it. */
export class LiveStatus {
  #statuses = new Map<string, RemoteHostStatus>();
  #timer: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly live: LiveParts) {}

  start(): void {
    this.stop();
    this.#timer = setInterval(() => this.read(), READ_EVERY_MS);
    void this.read();
  }

  stop(): void {
    clearInterval(this.#timer);
  }

  async read(): Promise<void> {
    // After a failure the texts keep what they showed.
    const statuses = await tracker.getRemoteStatus().catch(() => null);
    if (statuses === null) return;
    this.#statuses = new Map(statuses.map((status) => [status.id, status]));
    this.live.changed('status');
  }

  of(hostId: string): RemoteHostStatus | undefined {
    return this.#statuses.get(hostId);
  }

  /** What the user can do about the state; empty when there is nothing. */
  hintOf(hostId: string): string {
    const status = this.of(hostId);
    return status === undefined ? t(BECOMES_ACTIVE) : (status.hint ?? '');
  }

  node(hostId: string): HTMLElement {
    const node = el('span', 'remote-status');
    attachHint(node, () => this.hintOf(hostId));
    this.live.follow(['status'], () => {
      const status = this.of(hostId);
      node.classList.remove(...[...node.classList].filter((name) => name.startsWith('is-')));
      node.classList.add(`is-${status?.state ?? 'unknown'}`);
      setText(node, status === undefined ? t(NOT_SAVED_YET) : statusText(status));
    });
    return node;
  }
}

function statusText({ text, repos }: RemoteHostStatus): string {
  return repos === undefined ? text : `${text} · ${tf(REPOS, repos)}`;
}
