import type { NoteColour, NoteWorkspace } from '../../shared/bridge/noteApi.js';
import { contextDisplayLabel } from '../../shared/i18n/texts.js';
import { append, el } from '../shared/elements.js';
import { TEXTS, workspaceTodayText } from './noteTexts.js';

/** The work contexts to choose from, and none: radio buttons whose face is a pill. */
export function drawPills(
  group: HTMLElement,
  workspaces: readonly NoteWorkspace[],
  selected: NoteWorkspace | null,
  onPick: (workspace: NoteWorkspace | null) => void,
): void {
  const pills = [...workspaces, null].map((workspace) => {
    const radio = el('input', 'sr-only');
    radio.type = 'radio';
    radio.name = 'note-workspace';
    radio.value = workspace?.key ?? '';
    radio.checked = workspace?.key === selected?.key;
    const pill = append(el('label', 'note-pill'), radio);
    pill.classList.toggle('is-selected', radio.checked);
    if (workspace === null) {
      pill.classList.add('is-none');
      pill.append(TEXTS.noWorkspace);
    } else {
      const label = contextDisplayLabel(workspace.key, workspace.label);
      append(pill, el('span', 'note-pill-colour'), el('span', 'note-pill-label', label));
      pill.title = workspaceTodayText(label, workspace.minutes);
      setColour(pill, workspace.colour);
    }
    radio.addEventListener('change', () => {
      for (const each of pills) each.classList.toggle('is-selected', each === pill);
      onPick(workspace);
    });
    return pill;
  });
  group.replaceChildren(...pills);
}

/** The style sheet picks the one of the theme. */
function setColour(pill: HTMLElement, colour: NoteColour): void {
  const [light, dark] =
    'slot' in colour ? [`var(--w${colour.slot})`, `var(--w${colour.slot})`] : [colour.hex, colour.darkHex];
  pill.style.setProperty('--c-light', light);
  pill.style.setProperty('--c-dark', dark);
}
