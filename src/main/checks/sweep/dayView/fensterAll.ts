import { type FensterHeads, LEGEND_SCRIPTS } from '../../../../shared/sweep/dayView/legend.js';
import { APPS_MAX_COLUMNS } from '../../../../shared/sweep/dayView/wanted.js';
import { parkPointer } from '../input.js';
import type { Rule, Sweep } from '../sweep.js';
import { json } from '../wording.js';
import { probeLegend } from './legend.js';

/** Null where the click before it found nothing. */
type Trip = Readonly<Record<'before' | 'byButton' | 'closed' | 'byBand' | 'restored', FensterHeads | null>>;

/** Opens "andere" into a column for each application and closes it, twice. Answers the legend's reading with that. */
export async function probeFensterAll(sweep: Sweep) {
  const legend = sweep.readingOf(probeLegend);
  if (legend === null) return null;
  const page = sweep.scripts(LEGEND_SCRIPTS);
  const toggle = async (by: 'button' | 'band') =>
    (await sweep.actOnDay(() => page.toggleOthers(by))) ? page.heads() : null;

  const before = await page.heads();
  const byButton = await toggle('button');
  await parkPointer(sweep);
  await sweep.capture('heute-legende-apps', 'heuteLegendApps');
  const closed = await toggle('button');
  const byBand = await toggle('band');
  const restored = await toggle('button');
  await sweep.page.blur();

  const fensterAll = { before, byButton, closed, byBand, restored };
  sweep.expect(rulesOf(fensterAll, legend.windowEntries));
  return { ...legend, fensterAll };
}

function rulesOf({ before, byButton, closed, byBand, restored }: Trip, entries: number): Rule[] {
  const shown = Math.min(entries, APPS_MAX_COLUMNS);
  const more = `+${entries - shown}`;
  const isClosed = (heads: FensterHeads | null, moment: string): Rule => [
    heads?.keys === shown && heads.more === more && heads.expanded === 'false' && heads.otherButton,
    `${moment} the Fenster track does not show ${shown} heads, "${more}" and the band "andere": ${json(heads)}`,
  ];
  const isOpen = (heads: FensterHeads | null, gesture: string): Rule => [
    heads?.keys === entries && heads.colours === entries && heads.more === 'weniger' && heads.expanded === 'true',
    `after ${gesture} the Fenster track does not show all ${entries} applications as heads of their own, in colours of their own, with "weniger": ${json(heads)}`,
  ];
  return [
    isClosed(before, 'at first'),
    isOpen(byButton, `a click on "${more}"`),
    [
      byButton === null || byButton.moreFocused,
      'after a click on the switch in the head of the Fenster track the focus is no longer on it',
    ],
    isClosed(closed, 'after "weniger"'),
    isOpen(byBand, 'a click on the band "andere"'),
    isClosed(restored, 'after "weniger" again'),
  ];
}
