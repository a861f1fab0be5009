import { EMPTY_DAY_SCRIPTS, type TrackNote } from '../../../shared/sweep/dayView/emptyDay.js';
import { click, offerScripts, one, textOf, waitUntil } from '../kit.js';
import { allInDay, inDay } from './dayKit.js';

const settings = () => one('#panel-einstellungen:not([hidden])');
const currentEntry = () => one('#panel-einstellungen .nav-item[aria-current="true"]');

offerScripts(EMPTY_DAY_SCRIPTS, {
  emptyNotes: () =>
    one('#panel-heute') && {
      tracks: allInDay('.track-empty').map(readNote),
      panel: allInDay('.empty-hint').map((hint) => ({
        text: textOf(one('.empty-hint-text', hint)),
        section: one('.empty-hint-link', hint)?.dataset['settingsSection'] ?? '',
      })),
    },

  async openFilesNote() {
    if (!click(inDay('.tl-col.is-dateien .track-empty.is-action'))) return null;
    // The settings first show the section at which they were left.
    await waitUntil(() => settings() && currentEntry()?.dataset['section'] === 'files');
    return {
      settingsVisible: settings() !== null,
      current: currentEntry()?.dataset['section'] ?? textOf(currentEntry()),
    };
  },
});

function readNote(note: HTMLElement): TrackNote {
  const column = [...(note.closest('.tl-col')?.classList ?? [])].find((name) => name.startsWith('is-'));
  return {
    track: column?.slice('is-'.length) ?? '',
    text: textOf(note),
    section: note.dataset['settingsSection'] ?? '',
    action: note.classList.contains('is-action'),
    tip: note.ariaLabel ?? '',
  };
}
