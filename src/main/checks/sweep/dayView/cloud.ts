import {
  CLOUD_SCRIPTS,
  type CloudLimits,
  type CloudTrip,
  type WordClick,
} from '../../../../shared/sweep/dayView/cloud.js';
import { KEYWORD_LIMIT_DEFAULT, KEYWORD_LIMIT_STEP } from '../../../../shared/sweep/dayView/wanted.js';
import { SELECTION_FROM_MINUTES, SELECTION_TO_MINUTES } from '../constants.js';
import type { Rule, Sweep } from '../sweep.js';
import { FIXTURE_PHRASE } from '../syntheticDay/facts.js';

/** The synthetic day has more words than this. */
const MIN_CLOUD_WORDS = 41;
const SILENCE = 'the renderer did not answer the cloud probe';

/** The Schlagwörter of the right panel: their limit, the band of a word, and how they follow a selection. */
export async function probeCloud(sweep: Sweep) {
  if (sweep.isGoneBefore('the tag cloud was checked')) return null;
  const page = sweep.scripts(CLOUD_SCRIPTS);
  const limits = sweep.measured(await page.stepThroughLimits(FIXTURE_PHRASE), 'tag cloud', SILENCE);
  if (limits === null) return null;
  const click = sweep.measured(await page.clickHeaviestWord(), 'tag cloud', SILENCE);
  if (click === null) return null;
  await sweep.capture('heute-schlagwoerter', 'heuteSchlagwoerter');
  // Before the selection, whose cloud would keep the word of a band beyond its limit.
  const escaped = (await page.escape()) ?? { hits: -1, highlight: '' };
  const answer = await page.selectAndClear(SELECTION_FROM_MINUTES, SELECTION_TO_MINUTES);
  const trip = sweep.measured(answer, 'tag cloud selection', SILENCE);
  if (trip === null) return null;

  sweep.expect([
    ...limitRules(limits),
    ...contentRules(limits, click),
    ...selectionRules(trip),
    ...inkRules(limits),
    ...bandRules(click),
    [escaped.hits === 0 && escaped.highlight === '', 'Escape did not clear the keyword highlight'],
  ]);
  return {
    ...limits,
    cloudWholeWords: trip.whole.words,
    cloudWholeModel: trip.whole.model,
    cloudSelectedWords: trip.selected.words,
    cloudSelectedModel: trip.selected.model,
    cloudSelectedHead: trip.selected.head,
    cloudSelectedScope: trip.selected.scope,
    cloudWholeScope: trip.whole.scope,
    cloudRestoredWords: trip.restored.words,
    cloudHoverHits: click.hoverHits,
    cloudHoverHighlight: click.hoverHighlight,
    cloudHits: click.hits,
    cloudHighlight: click.highlight,
    cloudHitsAfterLeave: click.hitsAfterLeave,
    hitsAfterEscape: escaped.hits,
    highlightAfterEscape: escaped.highlight,
  };
}

function limitRules(limits: CloudLimits): Rule[] {
  const { cloud, cloudModel, cloudLine, wheelMore, ctrlTaken, wheelBack, allWords, allLine, restoredWords } = limits;
  const start = Math.min(KEYWORD_LIMIT_DEFAULT, cloudModel);
  return [
    [cloud > 0, 'the tag cloud of the day is empty'],
    [cloud === start, `the tag cloud draws ${cloud} of the day's ${cloudModel} words instead of ${start}`],
    [
      cloudModel <= start || cloudLine.startsWith(`${start} von ${cloudModel} Schlag`),
      `the line under the cloud says "${cloudLine}" instead of how many of how many words it shows`,
    ],
    [
      wheelMore === Math.min(start + KEYWORD_LIMIT_STEP, cloudModel) && ctrlTaken,
      `Ctrl + wheel up over the cloud left ${wheelMore} words (taken from the window: ${ctrlTaken}) instead of ten more`,
    ],
    [
      limits.plainWheel === wheelMore && !limits.plainTaken,
      'a plain wheel over the cloud changed its words or was taken from the window; it has to scroll',
    ],
    [wheelBack === start, `Ctrl + wheel down left ${wheelBack} words instead of ${start} again`],
    [
      allWords === cloudModel && allLine.startsWith(`Alle ${cloudModel} Schlagw`) && !allLine.includes('mehr'),
      `"mehr" up to the end shows ${allWords} of ${cloudModel} words, and the line says "${allLine}"`,
    ],
    [restoredWords === start, `"weniger" back to the start left ${restoredWords} words instead of ${start}`],
  ];
}

function contentRules(limits: CloudLimits, { itemsDisplay }: WordClick): Rule[] {
  const { cloudModel, cloudToggles, phraseButtons, phraseText } = limits;
  const { display, lonely } = FIXTURE_PHRASE;
  return [
    [
      cloudModel >= MIN_CLOUD_WORDS,
      `the fixture day has only ${cloudModel} keywords instead of at least ${MIN_CLOUD_WORDS}; something is capping them again`,
    ],
    [
      limits.cloudVisible && itemsDisplay !== 'none',
      'the tag cloud is not visible although nothing has to be unfolded any more',
    ],
    [
      cloudToggles === 0,
      `the tag cloud carries ${cloudToggles} buttons that are neither words, nor its steps, nor the toggle of its band`,
    ],
    [
      phraseButtons === 1 && phraseText === display,
      `the tag cloud shows the Wortgruppe "${display}" ${phraseButtons} times, as "${phraseText}"; it has to be exactly one word of the cloud`,
    ],
    [
      limits.lonelyButtons === 0,
      `the tag cloud shows "${lonely}" on its own although it only ever stood inside "${display}"`,
    ],
  ];
}

function selectionRules({ whole, selected, restored }: CloudTrip): Rule[] {
  return [
    [selected.words > 0, 'a selection of two hours left the tag cloud empty'],
    [
      selected.model < whole.model,
      `a selection of two hours left ${selected.model} of the day's ${whole.model} words in the cloud, so the cloud does not follow the selection`,
    ],
    [
      selected.words === Math.min(KEYWORD_LIMIT_DEFAULT, selected.model),
      `the cloud of the selection draws ${selected.words} of its ${selected.model} words`,
    ],
    [
      !selected.head.includes('Auswahl') && selected.scope === 1,
      `with a range selected the panel shows ${selected.scope} selection headers and the cloud is headed "${selected.head}"; the selection is named once, above the cloud`,
    ],
    [whole.scope === 0, 'the panel shows a selection header although nothing is selected'],
    [
      restored.words === whole.words,
      `clearing the selection left ${restored.words} of the day's ${whole.words} words in the cloud instead of all of them`,
    ],
  ];
}

function inkRules({ sized, allWords, coloured }: CloudLimits): Rule[] {
  return [
    [sized === allWords, `${sized} of ${allWords} words of the cloud carry an ink class; every one has to`],
    [coloured === 0, `${coloured} words of the cloud carry a colour of their own; the words are neutral`],
  ];
}

function bandRules({
  hoverHits,
  hoverHighlight,
  hits,
  hitsAfterLeave,
  highlight,
  selected,
  pressed,
}: WordClick): Rule[] {
  return [
    [
      hoverHits === 0 && hoverHighlight === '',
      `pointing at and focusing a word of the cloud drew ${hoverHits} boxes on the axis ("${hoverHighlight}"); only a click may draw its band`,
    ],
    [hits > 0 && highlight !== '', 'a click in the tag cloud marked no slice on the axis'],
    [
      hitsAfterLeave === hits,
      `the band of the clicked word had ${hits} boxes and ${hitsAfterLeave} after the pointer and the focus left it; it has to stay until it is clicked again`,
    ],
    [
      selected === 1 && pressed === 'true',
      'the clicked word of the cloud is not marked as the source of the highlight',
    ],
  ];
}
