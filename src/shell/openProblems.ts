import { textTable } from '../shared/i18n/formatters.js';

/** Why something did not open outside the program, as a sentence for the user. */
export const OPEN_PROBLEMS = textTable({
  noBrowser: { de: 'Es ist kein Browser eingerichtet.', en: 'No browser is set up.' },
  noProgram: { de: 'Es ist kein Programm dafür eingerichtet.', en: 'No program is set up for it.' },
  missing: { de: 'Die Datei oder der Ordner fehlt.', en: 'The file or folder is missing.' },
  failed: {
    de: 'Das Programm dafür hat mit einem Fehler abgebrochen.',
    en: 'The program for it stopped with an error.',
  },
});
