import type { MAX_FOLDER_LEVEL as DEEPEST_LEVEL, TrackerConfig } from '../../../../shared/config/schema.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import { append, el, readNumber, textInput } from '../../../shared/elements.js';
import { keyed, keyedButton } from '../../../shared/focusKeys.js';
import { attachHint } from '../../../shared/tooltip.js';
import { errorLine } from '../fieldIssues.js';
import { pickFolders, removeButton, settingNumberInput } from '../fields.js';
import type { SettingsFrame } from '../frame.js';

/** Said again, because importing it would bring the whole schema into the page. */
const MAX_FOLDER_LEVEL: typeof DEEPEST_LEVEL = 4;

const LEVEL_HINT = {
  de: 'Ebene: was die Dateien-Spur in der „Tagesansicht“ als eigene Spalte zeigt – 0 = den Ordner selbst, 1 = seine Unterordner (z. B. für einen Repos-Ordner), 2 = deren Unterordner.',
  en: 'Level: what the Files track in “Day view” shows as a column of its own – 0 = the folder itself, 1 = its subfolders (e.g. for a repos folder), 2 = their subfolders.',
};
const LEVEL_RANGE = {
  de: `Ebene: nur ganze Zahlen von 0 bis ${MAX_FOLDER_LEVEL}.`,
  en: `Level: only whole numbers from 0 to ${MAX_FOLDER_LEVEL}.`,
};

/** By the folder as its row writes it. Level 0 is never stored. */
type Levels = TrackerConfig['files']['folderLevels'];

export interface FolderListOptions {
  readonly path: string;
  readonly label: BilingualText;
  /** Finds the list in the working copy, also when the folder dialog answers after a save. */
  foldersIn(config: TrackerConfig): string[];
  readonly levels?: Levels;
}

/** Folders of this computer, each in a row that can be edited, with the system's dialog to add some. */
export function folderList(frame: SettingsFrame, options: FolderListOptions): HTMLElement {
  const { path, label, levels } = options;
  const rows = options.foldersIn(frame.config).map((_, index) => buildRow(frame, options, index));
  const caption = el('span', 'label', t(label));
  caption.id = `folders-${t(label).replace(/\W+/g, '-').toLowerCase()}`;
  const add = keyedButton('btn', t({ de: 'Ordner hinzufügen…', en: 'Add folder…' }), `${path}-add`, async () => {
    const picked = await pickFolders(frame);
    const folders = options.foldersIn(frame.config);
    // Without a dialog the path is typed into an empty row.
    for (const folder of picked ?? ['']) if (!folders.includes(folder)) folders.push(folder);
    frame.render(picked === null ? `${path}-${folders.indexOf('')}` : undefined);
  });
  const group = append(
    el('div', 'field folder-list'),
    caption,
    ...rows,
    rows.length === 0 && el('p', 'empty', t({ de: 'Noch kein Ordner.', en: 'No folder yet.' })),
    levels && rows.length > 0 && el('p', 'hint', t(LEVEL_HINT)),
    add,
  );
  group.role = 'group';
  group.setAttribute('aria-labelledby', caption.id);
  return frame.withIssue(path, group);
}

function buildRow(
  frame: SettingsFrame,
  { path, label, levels, foldersIn }: FolderListOptions,
  index: number,
): HTMLElement {
  const folders = foldersIn(frame.config);
  const folder = () => folders[index] ?? '';
  const forgetLevel = (former: string) => {
    if (levels && !folders.includes(former)) delete levels[former];
  };
  const input = keyed(textInput(folder()), `${path}-${index}`);
  input.spellcheck = false;
  input.ariaLabel = `${t(label)}: ${t({ de: 'Ordner', en: 'folder' })} ${index + 1}`;
  input.addEventListener('change', () => {
    const former = folder();
    folders[index] = input.value.trim();
    if (levels && folder() !== '' && Object.hasOwn(levels, former)) setLevel(levels, folder(), levelOf(levels, former));
    forgetLevel(former);
  });
  const remove = removeButton(folder() || t({ de: 'Ordner', en: 'folder' }), `${path}-${index}-remove`, () => {
    const [former = ''] = folders.splice(index, 1);
    forgetLevel(former);
    frame.entryRemoved(path, index);
    frame.render(index < folders.length ? undefined : `${path}-add`);
  });
  if (levels === undefined) return append(el('div', 'list-row'), input, remove);

  const level = levelInput(`${path}-${index}-level`, levels, folder);
  const levelField = append(el('label', 'level-field'), t({ de: 'Ebene', en: 'Level' }), level);
  attachHint(levelField, t(LEVEL_HINT));
  const row = append(el('div', 'list-row'), input, levelField, remove);
  // A folder's name may hold dots, so only its very path counts.
  const isRefused = frame.issues.some((issue) => issue.path === `files.folderLevels.${folder()}`);
  return isRefused ? append(el('div', 'list-block'), row, errorLine(t(LEVEL_RANGE), level)) : row;
}

function levelInput(key: string, levels: Levels, folder: () => string): HTMLInputElement {
  const input = settingNumberInput(key, levelOf(levels, folder()), { min: 0, max: MAX_FOLDER_LEVEL }, 58);
  input.className = 'level-input';
  input.ariaLabel = t({ de: `Ebene von ${folder() || 'diesem Ordner'}`, en: `Level of ${folder() || 'this folder'}` });
  input.addEventListener('change', () => {
    if (folder() !== '') setLevel(levels, folder(), readNumber(input));
  });
  return input;
}

function levelOf(levels: Levels, folder: string): number {
  return Object.hasOwn(levels, folder) ? (levels[folder] ?? 0) : 0;
}

function setLevel(levels: Levels, folder: string, level: number): void {
  if (level === 0) delete levels[folder];
  else levels[folder] = level;
}
