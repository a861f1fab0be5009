import type { Counts, SettingsFrame } from '../frame.js';
import type { GlobalSection, LocalSection } from '../sections.js';
import { buildClaude, buildCodex, buildCopilot } from './agents.js';
import { buildAppearance } from './appearance.js';
import { buildColours } from './colours.js';
import { buildFiles } from './files.js';
import { buildGeneral } from './general.js';
import { buildGit } from './git.js';
import { buildNotes } from './notes.js';
import { buildPrivacy } from './privacy.js';
import { buildMicrophone, buildPresence, buildWifi, buildWindows } from './recording.js';

type CardBuilder = (frame: SettingsFrame, counts: Counts) => HTMLElement;

/** The cards that keep nothing of their own between two drawings, by their area. */
export const CARDS: Readonly<Record<LocalSection | Exclude<GlobalSection, 'g:brain'>, CardBuilder>> = {
  presence: buildPresence,
  windows: buildWindows,
  files: buildFiles,
  mic: buildMicrophone,
  wifi: buildWifi,
  claude: buildClaude,
  codex: buildCodex,
  copilot: buildCopilot,
  git: buildGit,
  'g:appearance': buildAppearance,
  'g:general': buildGeneral,
  'g:notes': buildNotes,
  'g:colours': buildColours,
  'g:privacy': buildPrivacy,
};
