import type { ShortcutStatus } from '../../../../shared/bridge/trackerApi.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import { acceleratorFromKey, DEFAULT_NOTE_SHORTCUT, formatAccelerator } from '../../../../shared/notes/accelerator.js';
import { append, el, textInput } from '../../../shared/elements.js';
import { keyed, keyedButton } from '../../../shared/focusKeys.js';
import { card, switchWord } from '../card.js';
import { settingField } from '../fields.js';
import type { SettingsFrame } from '../frame.js';
import { sectionName } from '../sections.js';

const SHORTCUT = {
  path: 'notes.shortcut',
  label: { de: 'Tastenkombination für eine neue Notiz', en: 'Key combination for a new note' },
  hint: {
    de: 'Ins Feld klicken und die Tasten drücken. Sie öffnet das Notizfenster über jeder Anwendung; solange Novlet läuft, bekommt keine andere Anwendung diese Kombination. Gilt nach dem Speichern.',
    en: 'Click into the field and press the keys. It opens the note window over any application; while Novlet runs, no other application gets this combination. Takes effect when you save.',
  },
};

const RECHECK_MS = 1_000;

export function buildNotes(frame: SettingsFrame): HTMLElement {
  return append(
    card('notes', sectionName('g:notes')).card,
    settingField(frame, SHORTCUT, buildCapture(frame)),
    buildRegistration(frame.environment.platform),
  );
}

/** Takes the combination as it is pressed, never as text. */
function buildCapture(frame: SettingsFrame): HTMLElement {
  const { notes } = frame.config;
  const { platform } = frame.environment;
  const input = keyed(textInput('', t({ de: 'Tasten drücken…', en: 'Press the keys…' })), SHORTCUT.path);
  input.className = 'shortcut-capture';
  input.readOnly = true;
  const show = () => {
    input.value = keysText(notes.shortcut, platform);
  };
  const take = (accelerator: string) => {
    notes.shortcut = accelerator;
    show();
    frame.updateDirty();
  };
  show();
  input.addEventListener('blur', show);
  input.addEventListener('focus', () => {
    input.value = '';
  });
  input.addEventListener('keydown', (event) => {
    if (event.key === 'Tab') return;
    event.preventDefault();
    if (event.key === 'Escape') return input.blur();
    const accelerator = acceleratorFromKey(event, platform);
    if (accelerator !== null) take(accelerator);
  });
  return append(
    el('div', 'input-row'),
    input,
    keyedButton('btn', t({ de: 'Aus', en: 'Off' }), 'shortcut-off', () => take('')),
    keyedButton('btn', t({ de: 'Standard', en: 'Default' }), 'shortcut-default', () => take(DEFAULT_NOTE_SHORTCUT)),
  );
}

/** Speaks of the saved combination, as the system took it. */
function buildRegistration(platform: string): HTMLElement {
  const line = el('p', 'hint');
  line.id = 'notes-shortcut-hint';
  const read = () => {
    tracker.getNoteShortcut().then(
      ({ accelerator, state }) => {
        line.textContent = t(registrationText(state, keysText(accelerator, platform)));
        line.classList.toggle('field-error', state === 'taken' || state === 'invalid');
        // The desktop may be asking its user right now.
        if (state === 'ungranted') setTimeout(() => line.checkVisibility() && read(), RECHECK_MS);
      },
      () => {
        // Nothing is known, so nothing is said.
      },
    );
  };
  read();
  return line;
}

function keysText(accelerator: string, platform: string): string {
  return formatAccelerator(accelerator, platform) || switchWord(false);
}

function registrationText(state: ShortcutStatus['state'], keys: string): BilingualText {
  switch (state) {
    case 'registered':
      return { de: `${keys} öffnet das Notizfenster.`, en: `${keys} opens the note window.` };
    case 'ungranted':
      return {
        de: `${keys} hat dein Desktop noch nicht freigegeben.`,
        en: `${keys} has not been granted by your desktop yet.`,
      };
    case 'taken':
      return {
        de: `${keys} ist schon von einer anderen Anwendung belegt. Wähle eine andere Kombination; „Notiz…“ im Menü im Infobereich funktioniert weiter.`,
        en: `${keys} is already taken by another application. Choose another combination; “Note…” in the tray menu keeps working.`,
      };
    case 'invalid':
      return {
        de: `${keys} kann das Betriebssystem nicht als Tastenkombination verwenden.`,
        en: `The operating system cannot use ${keys} as a key combination.`,
      };
    case 'off':
      return {
        de: 'Aus: das Notizfenster öffnet sich über „Notiz…“ im Menü im Infobereich.',
        en: 'Off: the note window opens from “Note…” in the tray menu.',
      };
  }
}
