import { append } from '../../../shared/elements.js';
import { advanced, card } from '../card.js';
import { bound, linesField, switchField, wholeField } from '../fields.js';
import type { SettingsFrame } from '../frame.js';
import { sectionName } from '../sections.js';
import { folderList } from './folderList.js';

export function buildFiles(frame: SettingsFrame): HTMLElement {
  const { files } = frame.config;
  const source = card('files', sectionName('files'), files.enabled);
  return append(
    source.card,
    switchField({
      ...bound('files', files, 'enabled'),
      label: { de: 'Dateiänderungen beobachten', en: 'Watch file changes' },
      hint: {
        de: 'Welche Dateien sich in den Ordnern unten ändern – nie ihr Inhalt. Ohne Ordner wird nichts beobachtet.',
        en: 'Which files change in the folders below – never their content. Without folders, nothing is watched.',
      },
      changed: source.setOn,
    }).row,
    folderList(frame, {
      path: 'files.includeFolders',
      label: { de: 'Beobachtete Ordner', en: 'Watched folders' },
      foldersIn: (config) => config.files.includeFolders,
      levels: files.folderLevels,
    }),
    advanced(
      linesField(frame, {
        ...bound('files', files, 'excludeGlobs'),
        label: { de: 'Nicht beobachten (ein Muster pro Zeile)', en: 'Do not watch (one pattern per line)' },
        hint: {
          de: 'Relativ zum beobachteten Ordner, Groß- und Kleinschreibung zählt; ** steht für beliebig viele Ordner.',
          en: 'Relative to the watched folder, case-sensitive; ** stands for any number of folders.',
        },
        rows: 5,
      }),
      wholeField(frame, {
        ...bound('files', files, 'bucketMinutes'),
        label: { de: 'Änderungen zusammenfassen je (Minuten)', en: 'Group changes per (minutes)' },
        hint: {
          de: 'Mehrere Änderungen derselben Datei in diesem Zeitraum ergeben eine Zeile.',
          en: 'Several changes of the same file within this time make one row.',
        },
        min: 1,
        max: 60,
      }),
      wholeField(frame, {
        ...bound('files', files, 'burstThreshold'),
        label: {
          de: 'Sammelzeile ab (Dateien je Ordner und Zeitraum)',
          en: 'Summary row from (files per folder and time)',
        },
        hint: {
          de: 'Ändern sich mehr Dateien auf einmal – ein Build, ein Checkout –, erscheint eine einzige Sammelzeile.',
          en: 'If more files change at once – a build, a checkout –, a single summary row appears.',
        },
        min: 1,
        max: 100_000,
        widthPx: 120,
      }),
    ),
  );
}
