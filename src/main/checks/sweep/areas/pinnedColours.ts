import { isDeepStrictEqual } from 'node:util';
import {
  type ColourPopover,
  type ColourSnapshot,
  PINNED_COLOUR_SCRIPTS,
} from '../../../../shared/sweep/areas/pinnedColours.js';
import { SETTINGS_SCRIPTS } from '../../../../shared/sweep/areas/settings.js';
import type { Rule, Sweep } from '../sweep.js';
import { FIXTURE_COLOUR_CHECK } from '../syntheticDay/facts.js';
import { json } from '../wording.js';
import { openSettings } from './settings.js';

const { aurora, helios } = FIXTURE_COLOUR_CHECK;

/** A customer's colour, for Aurora.Web. */
const PIN_FREE_COLOUR = '#c8102e';
const FREE_TOKEN = 'var(--k0)';
/** Of the palette, for Helios. */
const PIN_SLOT = 'w3';
const SLOT_TOKEN = `var(--${PIN_SLOT})`;
/** Next to the accent, which is always in use. */
const SIMILAR_COLOUR = '#27a2dc';
const PALETTE_SIZE = 10;

/** Pins two colours in the day view, looks for them in every column and in the settings, and takes them off again. */
export async function probePinnedColours(sweep: Sweep) {
  const { host } = sweep.stage;
  const { colours } = host.config;
  try {
    // On a dark page a free colour is drawn in a variant.
    return await sweep.inTheme('light', () => pinAndUnpin(sweep));
  } finally {
    // The checks that follow know the day in its own colours.
    if (!isDeepStrictEqual(host.config.colours, colours)) {
      await host.applyConfig({ ...host.config, colours });
      await sweep.openTab('heute');
    }
  }
}

async function pinAndUnpin(sweep: Sweep) {
  const page = sweep.scripts(PINNED_COLOUR_SCRIPTS);
  const press = (control: string) => sweep.actOnDay(() => sweep.page.click(`#colour-popover ${control}`));
  await sweep.openTab('heute');
  const before = await page.snapshot();
  const popover = sweep.measured(
    await page.openPopover(aurora.context),
    'pinned colours',
    'the popover did not answer',
  );
  if (popover === null) return null;

  const similarHint = (await page.typeFreeColour(SIMILAR_COLOUR)) ?? '';
  const customerHint = (await page.typeFreeColour(PIN_FREE_COLOUR)) ?? '';
  await sweep.capture('heute-farbe-popover', 'heuteFarbePopover');
  await press('.colour-apply');
  const free = await page.snapshot();
  await page.openPopover(helios.context);
  await press(`[data-choice="${PIN_SLOT}"]`);
  const slot = await page.snapshot();
  await sweep.capture('heute-farben', 'heuteFarben');
  const darkK0 = await sweep.inTheme('dark', async () => {
    await sweep.capture('heute-farben-dunkel', 'heuteFarbenDunkel');
    return (await page.snapshot())?.rootK0 ?? '';
  });
  const listed = await resetAndDiscard(sweep);

  for (const { context } of [aurora, helios]) {
    await page.openPopover(context);
    await press('.colour-auto');
  }
  const cleared = await page.snapshot();
  await openSettings(sweep, 'g:colours');
  const settingsEmptyAfterClear = (await page.settingsSayNoPins()) === true;
  await sweep.openTab('heute');

  sweep.expect([
    ...popoverRules(popover, similarHint),
    ...freeColourRules(free, darkK0),
    ...slotRules(slot),
    ...settingsRules(listed),
    [settingsEmptyAfterClear, 'the settings still list pinned colours after both came off through "Automatisch"'],
    clearedRule(before, cleared),
  ]);
  return { popover, similarHint, customerHint, free, slot, darkK0, ...listed, cleared, settingsEmptyAfterClear };
}

interface ListedPins {
  readonly settingsRows: readonly string[];
  readonly settingsAfterReset: readonly string[];
  readonly settingsAfterDiscard: readonly string[];
}

async function resetAndDiscard(sweep: Sweep): Promise<ListedPins> {
  const page = sweep.scripts(PINNED_COLOUR_SCRIPTS);
  await openSettings(sweep, 'g:colours');
  const settingsRows = (await page.settingsRows()) ?? [];
  const isReset = await page.resetInSettings(helios.context);
  const settingsAfterReset = isReset ? ((await page.settingsKeys()) ?? []) : ['no row'];
  await sweep.scripts(SETTINGS_SCRIPTS).discard();
  const settingsAfterDiscard = (await page.settingsKeys()) ?? [];
  await sweep.openTab('heute');
  return { settingsRows, settingsAfterReset, settingsAfterDiscard };
}

function popoverRules(popover: ColourPopover, similarHint: string): Rule[] {
  const { choices, labelled, buttonLabel } = popover;
  return [
    [choices === PALETTE_SIZE && labelled, `the colour popover is incomplete: ${json(popover)}`],
    [buttonLabel.startsWith('Farbe festlegen für'), `the colour button in the band is labelled "${buttonLabel}"`],
    [
      similarHint.startsWith('Sehr ähnlich wie'),
      `a colour next to one in use gets no hint in the popover: "${similarHint}"`,
    ],
  ];
}

function freeColourRules(day: ColourSnapshot | null, darkK0: string): Rule[] {
  if (day === null) return [[false, 'no snapshot after pinning the customer colour']];
  const isFree = (what: string, colour = ''): Rule => [
    colour === FREE_TOKEN,
    `${what} is "${colour}" instead of ${FREE_TOKEN}`,
  ];
  const marks = markColours(day, aurora.context);
  return [
    isFree('the context Aurora.Web', day.contexts[aurora.context]),
    isFree('the Aurora.Web Claude bar', day.claude[aurora.workTree]),
    [areAll(marks, FREE_TOKEN), `the Aurora.Web Git marks are ${json(marks)} instead of ${FREE_TOKEN}`],
    isFree('the Aurora.Web folder', day.folders[aurora.folder]),
    [day.rootK0 === PIN_FREE_COLOUR, `--k0 on the root is "${day.rootK0}" instead of ${PIN_FREE_COLOUR}`],
    [
      /^#[0-9a-f]{6}$/.test(darkK0) && darkK0 !== PIN_FREE_COLOUR,
      `--k0 on the dark page is "${darkK0}", not a derived dark variant`,
    ],
  ];
}

function slotRules(day: ColourSnapshot | null): Rule[] {
  if (day === null) return [[false, 'no snapshot after pinning the palette slot']];
  const [context, claude] = [day.contexts[helios.context], day.claude[helios.worktree]];
  const git = markColours(day, helios.context);
  return [
    [
      context === SLOT_TOKEN && claude === SLOT_TOKEN && areAll(git, SLOT_TOKEN),
      `Helios pinned to ${SLOT_TOKEN} is drawn as ${json({ context, claude, git })}`,
    ],
    ...Object.entries(day.contexts).map(
      ([key, colour]): Rule => [
        key === helios.context || colour !== SLOT_TOKEN,
        `${key} took the slot ${SLOT_TOKEN} that is pinned to Helios`,
      ],
    ),
    [day.contexts[aurora.context] === FREE_TOKEN, 'pinning Helios lost the customer colour of Aurora.Web'],
  ];
}

function settingsRules({ settingsRows, settingsAfterReset, settingsAfterDiscard }: ListedPins): Rule[] {
  const lists = (key: string, colour: string) =>
    settingsRows.some((row) => row.startsWith(`${key} | `) && row.includes(colour));
  return [
    [
      settingsRows.length === 2 && lists(aurora.context, PIN_FREE_COLOUR) && lists(helios.context, PIN_SLOT),
      `the settings list the pins as ${json(settingsRows)}`,
    ],
    [
      isDeepStrictEqual(settingsAfterReset, [aurora.context]) &&
        isDeepStrictEqual(settingsAfterDiscard.toSorted(), [aurora.context, helios.context].toSorted()),
      `"Zurücksetzen" and "Änderungen verwerfen" in the settings left ${json(settingsAfterReset)} and ${json(settingsAfterDiscard)}`,
    ],
  ];
}

function clearedRule(before: ColourSnapshot | null, cleared: ColourSnapshot | null): Rule {
  const coloursOf = (day: ColourSnapshot | null) => ({
    aurora: day?.contexts[aurora.context] ?? '',
    helios: day?.contexts[helios.context] ?? '',
    k0: day?.rootK0 ?? '',
  });
  const [was, is] = [coloursOf(before), coloursOf(cleared)];
  return [
    cleared && isDeepStrictEqual(is, { ...was, k0: '' }),
    `after resetting both pins the day is ${json(is)} instead of ${was.aurora} and ${was.helios}`,
  ];
}

function markColours({ git }: ColourSnapshot, contextKey: string): string[] {
  return git.filter(({ key }) => key === contextKey).map(({ colour }) => colour);
}

function areAll(colours: readonly string[], token: string): boolean {
  return colours.length > 0 && colours.every((colour) => colour === token);
}
