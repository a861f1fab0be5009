import { AGENT_FOLDERS } from '../../../../shared/agents/agentFolders.js';
import type { RemoteDirListing } from '../../../../shared/bridge/remote.js';
import type { RemoteHost } from '../../../../shared/config/remoteHosts.js';
import { t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { focusByKey, keyedButton } from '../../../shared/focusKeys.js';
import { type Agent, agentFolder, type FolderKind, foldersOf, NEW_FOLDER } from './hostFolders.js';
import type { HostView } from './hostView.js';
import { answerOf, failureLine } from './outcome.js';

/** Where a chosen folder goes: into the field of an agent, or into a row of a list. */
export type BrowserTarget = { readonly kind: Agent } | { readonly kind: FolderKind; readonly index: number };

interface OpenBrowser {
  readonly hostId: string;
  readonly target: BrowserTarget;
  listing: RemoteDirListing | null;
  error: string | null;
}

/** Walks through the folders of a machine. There is one for all hosts, and it stays open while the user is elsewhere. */
export class FolderBrowser {
  #open: OpenBrowser | null = null;

  /** The button that opens it. `start` is asked when it is pressed. */
  button(view: HostView, target: BrowserTarget, start: () => string): HTMLElement {
    return keyedButton('btn', t({ de: 'Durchsuchen…', en: 'Browse…' }), openerKey(target), async () => {
      const open = { hostId: view.host.id, target, listing: null, error: null };
      this.#open = open;
      view.live.changed('browser');
      const folder = start().trim();
      await this.#browse(view, open, folder === '' || folder === NEW_FOLDER ? '~' : folder);
      if (open === this.#open) document.querySelector('.remote-browser')?.scrollIntoView({ block: 'nearest' });
    });
  }

  /** Shows it while it is open for this host and this kind of field. */
  box(view: HostView, kind: BrowserTarget['kind']): HTMLElement {
    return view.live.box(['browser'], '', () => {
      const open = this.#open;
      return open?.hostId === view.host.id && open.target.kind === kind ? [this.#build(view, open)] : [];
    });
  }

  forget(hostId: string): void {
    if (this.#open?.hostId === hostId) this.#open = null;
  }

  /** The answer lands in the browser that asked, which may be closed by then. */
  async #browse(view: HostView, open: OpenBrowser, folder: string): Promise<void> {
    const answer = await answerOf(tracker.listRemoteDir(view.host.sshAlias, folder));
    if (open !== this.#open) return;
    // A typed folder that does not exist starts at home.
    if (!answer.ok && open.listing === null && folder !== '~') return this.#browse(view, open, '~');
    open.error = answer.ok ? null : answer.message;
    if (answer.ok) open.listing = answer.value;
    view.live.changed('browser');
  }

  #build(view: HostView, open: OpenBrowser): HTMLElement {
    const { listing, error, target } = open;
    const choose = keyedButton(
      'btn',
      t({ de: 'Diesen Ordner wählen', en: 'Choose this folder' }),
      'browser-choose',
      () => {
        if (listing !== null) writeFolder(view.host, target, listing.path);
        this.#open = null;
        view.frame.render(openerKey(target));
      },
    );
    choose.disabled = listing === null;
    const close = keyedButton('btn btn-quiet', t({ de: 'Schließen', en: 'Close' }), 'browser-close', () => {
      this.#open = null;
      view.live.changed('browser');
      focusByKey(document.body, openerKey(target));
    });
    const head = listing?.path ?? (error === null ? t({ de: 'wird geladen…', en: 'loading…' }) : null);
    const browser = append(
      el('div', 'remote-browser'),
      head !== null && el('strong', '', head),
      error !== null && failureLine(error),
      listing !== null && buildList(listing, (folder) => this.#browse(view, open, folder)),
      append(el('div', 'actions'), choose, close),
    );
    browser.addEventListener('keydown', ({ key }) => key === 'Escape' && close.click());
    return browser;
  }
}

function openerKey(target: BrowserTarget): string {
  return `browse-${target.kind}${'index' in target ? `-${target.index}` : ''}`;
}

/** A row that is gone takes nothing. */
function writeFolder(host: RemoteHost, target: BrowserTarget, folder: string): void {
  if (!('index' in target)) {
    agentFolder(host, target.kind).write(folder === AGENT_FOLDERS[target.kind] ? null : folder);
    return;
  }
  const folders = foldersOf(host, target.kind);
  if (target.index < folders.length) folders[target.index] = folder;
}

/** One stop for the tab key, however many folders there are; the arrows move inside it. */
function buildList({ parent, entries, truncated }: RemoteDirListing, enter: (folder: string) => void): HTMLElement {
  const ways = [
    ...(parent === null ? [] : [{ text: '↑ ..', path: parent }]),
    ...entries.map(({ name, path }) => ({ text: `${name}/`, path })),
  ];
  const buttons = ways.map(({ text, path }, index) => {
    const button = keyedButton('', text, `browser-to-${path}`, () => enter(path));
    button.tabIndex = index === 0 ? 0 : -1;
    return button;
  });
  const list = append(
    el('div', 'remote-browser-list'),
    ...buttons,
    entries.length === 0 && el('p', 'hint', t({ de: 'keine Unterordner', en: 'no subfolders' })),
    truncated && el('p', 'hint', t({ de: 'Nicht alle Ordner angezeigt.', en: 'Not all folders shown.' })),
  );
  list.addEventListener('keydown', (event) => {
    if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
    event.preventDefault();
    const index = buttons.findIndex((button) => button.matches(':focus'));
    buttons[index + (event.key === 'ArrowDown' ? 1 : -1)]?.focus();
  });
  return list;
}
