import type { RootCheck } from '../../../../shared/bridge/remote.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import { append, el, textInput } from '../../../shared/elements.js';
import { focusByKey, keyed, keyedButton } from '../../../shared/focusKeys.js';
import { removeButton } from '../fields.js';
import type { FolderBrowser } from './folderBrowser.js';
import { type FolderKind, foldersOf, foldersPath, NEW_FOLDER } from './hostFolders.js';
import type { HostView } from './hostView.js';
import { answerOf, type Outcome } from './outcome.js';

/** After the last keystroke. */
const ROOT_CHECK_DELAY_MS = 700;

const LISTS: Readonly<Record<FolderKind, { readonly label: BilingualText; readonly empty: BilingualText }>> = {
  root: {
    label: { de: 'Wurzelordner auf dem Rechner', en: 'Root folders on the machine' },
    empty: {
      de: 'kein Ordner – ohne Wurzelordner werden keine Commits gelesen',
      en: 'no folder – without a root folder, no commits are read',
    },
  },
  files: {
    label: { de: 'Beobachtete Ordner auf dem Rechner', en: 'Watched folders on the machine' },
    empty: {
      de: 'kein Ordner – ohne Ordner werden keine Dateien gelesen',
      en: 'no folder – without folders, no files are read',
    },
  },
};

/** The folders of one list, each in a row with what the machine says of it. */
export function buildFolderList(view: HostView, kind: FolderKind, browser: FolderBrowser): HTMLElement {
  const { frame, host, live, path } = view;
  return live.box(['folders'], '', () => {
    const rows = foldersOf(host, kind).map((_, index) => buildFolderRow(view, kind, index, browser));
    const group = append(
      el('div', 'field folder-list'),
      el('span', 'label', t(LISTS[kind].label)),
      ...rows,
      rows.length === 0 && el('p', 'empty', t(LISTS[kind].empty)),
    );
    group.role = 'group';
    group.ariaLabel = t(LISTS[kind].label);
    return [frame.withIssue(foldersPath(path, kind), group)];
  });
}

export function buildAddFolder(view: HostView, kind: FolderKind): HTMLElement {
  const text = t({ de: 'Ordner hinzufügen', en: 'Add folder' });
  return keyedButton('btn', text, addKey(view, kind), () => {
    // The files that somebody wants to see usually lie with the repositories.
    addFolder(view, kind, (kind === 'files' ? view.host.git.roots[0] : undefined) ?? NEW_FOLDER);
  });
}

/** Leaves the user at the end of the new row. */
export function addFolder(view: HostView, kind: FolderKind, folder: string): void {
  const index = foldersOf(view.host, kind).push(folder) - 1;
  foldersChanged(view);
  focusByKey(document.body, rowKey(view, kind, index));
  const input = document.activeElement;
  if (input instanceof HTMLInputElement) input.setSelectionRange(folder.length, folder.length);
}

function buildFolderRow(view: HostView, kind: FolderKind, index: number, browser: FolderBrowser): HTMLElement {
  const { answers, frame, host, live, path } = view;
  const folders = foldersOf(host, kind);
  const folder = () => folders[index] ?? '';
  const key = rowKey(view, kind, index);
  const input = keyed(textInput(folder(), '~/src'), key);
  input.spellcheck = false;
  input.ariaLabel = `${t(LISTS[kind].label)}: ${t({ de: 'Ordner', en: 'folder' })} ${index + 1}`;
  input.addEventListener('input', () => {
    folders[index] = input.value.trim();
    scheduleRootCheck(view, folder());
    live.changed('checks');
  });
  const remove = removeButton(folder() || t({ de: 'Ordner', en: 'folder' }), `${key}-remove`, () => {
    folders.splice(index, 1);
    frame.entryRemoved(foldersPath(path, kind), index);
    foldersChanged(view);
    if (index === folders.length) focusByKey(document.body, addKey(view, kind));
  });
  const line = el('p', 'hint remote-root-check');
  live.follow(['checks'], () => showCheck(line, kind, answers.rootChecks.get(folder())));
  if (namesFolder(folder()) && !answers.rootChecks.has(folder())) scheduleRootCheck(view, folder());
  const row = append(el('div', 'list-row'), input, browser.button(view, { kind, index }, folder), remove);
  return append(el('div', 'list-block'), row, line);
}

/** A host has one check waiting at most, whichever row asked for it. */
function scheduleRootCheck({ answers, host, live }: HostView, folder: string): void {
  clearTimeout(answers.rootTimer);
  if (!namesFolder(folder)) return;
  const show = (outcome: Outcome<RootCheck>) => {
    answers.rootChecks.set(folder, outcome);
    live.changed('checks');
  };
  answers.rootTimer = setTimeout(async () => {
    show('running');
    show(await answerOf(tracker.checkRemoteRoot(host.sshAlias, folder)));
  }, ROOT_CHECK_DELAY_MS);
}

function showCheck(line: HTMLElement, kind: FolderKind, outcome: Outcome<RootCheck> | undefined): void {
  line.classList.toggle('is-error', typeof outcome === 'object' && !(outcome.ok && outcome.value.exists));
  line.textContent = outcome === undefined ? '' : checkText(kind, outcome);
}

function checkText(kind: FolderKind, outcome: Outcome<RootCheck>): string {
  if (outcome === 'running') return t({ de: 'wird geprüft…', en: 'checking…' });
  if (!outcome.ok) return outcome.message;
  return kind === 'files' && outcome.value.exists ? t({ de: 'existiert', en: 'exists' }) : outcome.value.text;
}

function namesFolder(text: string): boolean {
  return text !== '' && text !== NEW_FOLDER;
}

function foldersChanged({ frame, live }: HostView): void {
  live.changed('folders');
  frame.updateDirty();
}

function rowKey({ path }: HostView, kind: FolderKind, index: number): string {
  return `${foldersPath(path, kind)}-${index}`;
}

function addKey({ path }: HostView, kind: FolderKind): string {
  return `${foldersPath(path, kind)}-add`;
}
