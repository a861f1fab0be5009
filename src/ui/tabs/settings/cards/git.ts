import { append } from '../../../shared/elements.js';
import { advanced, card } from '../card.js';
import { bound, linesField, switchField, wholeField } from '../fields.js';
import type { SettingsFrame } from '../frame.js';
import { sectionName } from '../sections.js';
import { folderList } from './folderList.js';

export function buildGit(frame: SettingsFrame): HTMLElement {
  const { git } = frame.config;
  const source = card('git', sectionName('git'), git.enabled);
  return append(
    source.card,
    switchField({
      ...bound('git', git, 'enabled'),
      label: { de: 'Commits und Branchwechsel aufzeichnen', en: 'Record commits and branch switches' },
      hint: {
        de: 'Zeit und Nachricht jedes Commits und jeder Branchwechsel in den Repositorys unter den Ordnern unten – kein Code.',
        en: 'Time and message of every commit and branch switch in the repositories under the folders below – no code.',
      },
      changed: source.setOn,
    }).row,
    folderList(frame, {
      path: 'git.roots',
      label: { de: 'Ordner mit Repositorys', en: 'Folders with repositories' },
      foldersIn: (config) => config.git.roots,
    }),
    advanced(
      linesField(frame, {
        ...bound('git', git, 'authorEmails'),
        label: {
          de: 'Nur Commits dieser Adressen (eine pro Zeile)',
          en: 'Only commits of these addresses (one per line)',
        },
        hint: {
          de: 'Leer: es gilt die user.email des jeweiligen Repositorys.',
          en: 'Empty: the user.email of each repository applies.',
        },
        rows: 3,
      }),
      wholeField(frame, {
        ...bound('git', git, 'maxDepth'),
        label: { de: 'Suchtiefe (Ordnerebenen)', en: 'Search depth (folder levels)' },
        hint: {
          de: 'Wie tief unter jedem Ordner nach Repositorys gesucht wird.',
          en: 'How deep below each folder repositories are searched for.',
        },
        min: 1,
        max: 10,
      }),
    ),
  );
}
