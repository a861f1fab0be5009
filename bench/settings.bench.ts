import { parseConfig } from '../src/shared/config/schema.js';
import { describeBar } from '../src/ui/tabs/settings/barStatus.js';
import { listPins } from '../src/ui/tabs/settings/cards/colourPins.js';
import { GLOBAL_SECTIONS, LOCAL, LOCAL_SECTIONS } from '../src/ui/tabs/settings/sections.js';
import { WorkingCopy } from '../src/ui/tabs/settings/workingCopy.js';
import { measureMs, printRatio } from '../test/support/benchmark.js';

// Close to the largest configuration that can be saved, with as many colours as can be pinned.
const hex = (index: number) => `#${((index * 2_654_435_761) % 0x1000000).toString(16).padStart(6, '0')}`;
const pins = Array.from({ length: 500 }, (_, n) => [`repo:/home/mara/repos/${n}`, { colour: hex(n), label: `${n}` }]);
const exclusions = Array.from({ length: 2300 }, (_, n) => ({
  match: { name: `app${n}` },
  mode: 'drop',
  label: `Rule ${n}`,
}));
const config = parseConfig({ colours: { byContext: Object.fromEntries(pins) }, windows: { exclusions } });

const copy = new WorkingCopy(config);
// The last section: the comparison has to walk through all the others.
copy.config.retentionDays = 30;

/** What marks and save bar ask after every keystroke; a machine has a mark in the picker and one in its list. */
function compare(): void {
  const sections = [...LOCAL_SECTIONS, ...LOCAL_SECTIONS, ...LOCAL_SECTIONS, ...GLOBAL_SECTIONS];
  for (const section of sections) copy.isChanged({ machine: LOCAL, section });
  describeBar({ copy, isDirty: copy.isDirty, isSaving: false, message: null, shownIssue: null });
}

const cloneMs = measureMs(() => structuredClone(config));
const size = JSON.stringify(config).length;
printRatio(`a keystroke in settings of ${size} characters`, measureMs(compare), 'copying them', cloneMs, 2);
printRatio(
  '500 pinned colours against each other',
  measureMs(() => listPins(config.colours)),
  'that copy',
  cloneMs,
  30,
);
