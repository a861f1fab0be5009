import type { RemoteHost } from '../../../../shared/config/remoteHosts.js';
import type { RemoteHostStatus } from '../../../../shared/model/trackerStatus.js';
import type { SettingsFrame } from '../frame.js';
import type { RemoteSection } from '../sections.js';
import { AddForm } from './addForm.js';
import { buildConnection } from './connectionCard.js';
import { testConnection } from './connectionTest.js';
import { FolderBrowser } from './folderBrowser.js';
import type { HostAnswers, HostView } from './hostView.js';
import { LiveParts } from './liveParts.js';
import { LiveStatus } from './liveStatus.js';
import { removeHost } from './removeHost.js';
import { buildSource } from './sourceCards.js';

/** The cards of the remote hosts, with all that outlives a drawing. It lives as long as the settings area. */
export class RemoteHostsCard {
  readonly #live = new LiveParts();
  readonly #status = new LiveStatus(this.#live);
  readonly #browser = new FolderBrowser();
  readonly #addForm: AddForm;
  /** By host id. */
  readonly #answers = new Map<string, HostAnswers>();
  #isActive = false;
  #isWindowHidden = false;

  constructor(private readonly frame: SettingsFrame) {
    this.#addForm = new AddForm(frame, this.#live, (host) => this.#added(host));
  }

  /** The area is shown and loaded: the live status starts. */
  activate(): void {
    this.#isActive = true;
    this.#followStatus();
  }

  deactivate(): void {
    this.#isActive = false;
    this.#followStatus();
  }

  setWindowHidden(hidden: boolean): void {
    if (hidden === this.#isWindowHidden) return;
    this.#isWindowHidden = hidden;
    this.#followStatus();
  }

  /** Reads the live status at once, as after a save. */
  refreshStatus(): void {
    void this.#status.read();
  }

  /** The elements of the drawing before are gone. */
  beginRender(): void {
    this.#live.clear();
  }

  /** Undefined for a host that is only in the form. */
  statusOf(hostId: string): RemoteHostStatus | undefined {
    return this.#status.of(hostId);
  }

  /** A new element that shows the live status of a host until the next drawing. */
  statusNode(hostId: string): HTMLElement {
    return this.#status.node(hostId);
  }

  /** Calls back now, and after every read of the status until the next drawing. */
  withStatus(show: () => void): void {
    this.#live.follow(['status'], show);
  }

  /** The card of one area of a host of the working copy. */
  buildSection(host: RemoteHost, section: RemoteSection): HTMLElement {
    const view = this.#viewOf(host);
    return section === 'connection'
      ? buildConnection(view, this.#status, () => this.#remove(view))
      : buildSource(view, section, this.#browser);
  }

  buildAdd(): HTMLElement {
    return this.#addForm.build();
  }

  #followStatus(): void {
    if (this.#isActive && !this.#isWindowHidden) this.#status.start();
    else this.#status.stop();
  }

  #viewOf(host: RemoteHost): HostView {
    const answers = this.#answers.get(host.id) ?? { rootChecks: new Map() };
    this.#answers.set(host.id, answers);
    const path = `remote.hosts.${this.frame.config.remote.hosts.indexOf(host)}`;
    return { frame: this.frame, live: this.#live, host, path, answers };
  }

  /** The test tells at once whether the login works, and fills in the author's address. */
  #added(host: RemoteHost): void {
    // A host that was added and discarded may have had this id.
    this.#forget(host.id);
    this.frame.hostAdded(host);
    void testConnection(this.#viewOf(host));
  }

  async #remove(view: HostView): Promise<void> {
    if (!(await removeHost(view))) return;
    this.#forget(view.host.id);
    this.refreshStatus();
  }

  #forget(hostId: string): void {
    clearTimeout(this.#answers.get(hostId)?.rootTimer);
    this.#answers.delete(hostId);
    this.#browser.forget(hostId);
  }
}
