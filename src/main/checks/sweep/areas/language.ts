import { isDeepStrictEqual } from 'node:util';
import { withDeadline } from '../../../../shared/base/deadline.js';
import type { UiTab } from '../../../../shared/bridge/status.js';
import { getLanguage } from '../../../../shared/i18n/texts.js';
import { type AfterReload, APPEARANCE_SCRIPTS, type PageText } from '../../../../shared/sweep/areas/appearance.js';
import { INSIGHTS_SCRIPTS } from '../../../../shared/sweep/areas/insights.js';
import { SETTINGS_SCRIPTS } from '../../../../shared/sweep/areas/settings.js';
import { DAY_GESTURES } from '../../../../shared/sweep/dayView/gestures.js';
import { SELECTION_FROM_MINUTES, SELECTION_TO_MINUTES, TAB_TIMEOUT_MS } from '../constants.js';
import type { Rule, Sweep } from '../sweep.js';
import { json } from '../wording.js';
import { findGerman } from './germanTexts.js';
import { openSettings } from './settings.js';

const TAB_LABELS_EN = ['Day view', 'Agents', 'Insights', 'Settings', 'Pairing', 'Data'];
const TAB_LABELS_DE = ['Tagesansicht', 'Agenten', 'Auswertungen', 'Einstellungen', 'Koppeln', 'Daten'];

/** Saves English, searches the window for German, and saves German again. The page loads anew both times. */
export async function probeLanguage(sweep: Sweep) {
  await sweep.openTab('einstellungen');
  const germanControl = findGerman((await sweep.scripts(APPEARANCE_SCRIPTS).shownTexts()) ?? []).findings.length;
  if (germanControl === 0) {
    sweep.fail('language: the sweep finds no German in the German settings, so it cannot find any in English');
  }
  if (!(await pickLanguage(sweep, 'en'))) {
    return sweep.fail('language: the settings have no language select in "Darstellung"');
  }
  const english = await saveAndReload(sweep);
  const mainLanguage = getLanguage();
  if (english === null) return sweep.fail('language: saving English did not reload the window');
  sweep.expect(englishRules(english, mainLanguage));
  await sweep.capture('einstellungen-en', 'einstellungen-en');

  const search = new GermanSearch(sweep);
  for (const searchArea of [searchSettings, searchDay, searchInsights, searchPairingAndData]) {
    await searchArea(sweep, search);
  }
  const { swept, leftovers } = search;
  if (leftovers.length > 0) sweep.fail(`language: German in the English window: ${leftovers.join(' | ')}`);

  return { germanControl, english, mainLanguage, swept, leftovers, ...(await returnToGerman(sweep)) };
}

async function pickLanguage(sweep: Sweep, language: 'de' | 'en'): Promise<boolean> {
  const isOpen = await openSettings(sweep, 'g:appearance');
  return isOpen && (await sweep.scripts(SETTINGS_SCRIPTS).pickAppearance('language', language)) === true;
}

async function saveAndReload(sweep: Sweep): Promise<AfterReload | null> {
  let stopListening: (() => void) | undefined;
  // Before the click, or a fast reload would be missed.
  const loaded = new Promise<void>((resolve) => {
    stopListening = sweep.window?.on('loaded', resolve);
  });
  try {
    if (!(await sweep.scripts(SETTINGS_SCRIPTS).clickSave())) return null;
    const hasLoaded = await withDeadline(loaded, TAB_TIMEOUT_MS).then(
      () => true,
      () => false,
    );
    return hasLoaded ? await sweep.scripts(APPEARANCE_SCRIPTS).afterReload() : null;
  } finally {
    stopListening?.();
  }
}

function englishRules({ lang, tabLabels, card, navCurrent, saveButton }: AfterReload, mainLanguage: string): Rule[] {
  return [
    [lang === 'en', `language: after saving English the document is lang="${lang}"`],
    [isDeepStrictEqual(tabLabels, TAB_LABELS_EN), `language: the tab buttons read ${json(tabLabels)} in English`],
    [
      card === 'appearance' && navCurrent === 'g:appearance',
      `language: the reload did not reopen "Appearance" (card "${card}", entry "${navCurrent}")`,
    ],
    [saveButton === 'Save and apply', `language: the save button reads "${saveButton}" in English`],
    [mainLanguage === 'en', `language: the main process still speaks "${mainLanguage}" after saving English`],
  ];
}

/** Where the English window has been searched, and what was found there. */
class GermanSearch {
  /** How many texts each place had; -1 where the page did not answer. */
  readonly swept: Record<string, number> = {};
  readonly leftovers: string[] = [];

  constructor(private readonly sweep: Sweep) {}

  async texts(place: string): Promise<void> {
    this.#judge(place, await this.sweep.scripts(APPEARANCE_SCRIPTS).shownTexts());
  }

  async tooltips(tab: UiTab, place: string = tab): Promise<void> {
    const lines = await this.sweep.scripts(APPEARANCE_SCRIPTS).tooltipLines(tab);
    this.#judge(`${place}:tooltips`, lines);
    if (lines === null) this.leftovers.push(`${place}:tooltips › tooltip: the panel or the tooltip element is missing`);
  }

  #judge(place: string, texts: readonly PageText[] | null): void {
    const { count, findings } = findGerman(texts ?? []);
    this.swept[place] = texts === null ? -1 : count;
    this.leftovers.push(...findings.map((finding) => `${place} › ${finding}`));
  }
}

async function searchSettings(sweep: Sweep, search: GermanSearch): Promise<void> {
  const page = sweep.scripts(SETTINGS_SCRIPTS);
  for (const section of (await page.sections()) ?? []) {
    await page.showSection(section);
    await search.texts(`einstellungen:${section}`);
  }

  if (await page.openRemoteAdd()) await search.texts('einstellungen:remote-add');
  else sweep.fail('language: the form for a new machine did not open');
  await page.pickLocal();

  await page.showSection('presence');
  await page.typeNumber('Check input every', 0);
  const status = await page.save();
  if (!status?.startsWith('Nothing saved')) sweep.fail(`language: a refused save answered ${json(status)} in English`);
  await search.texts('einstellungen:abgelehnt');
  if (!(await page.discard())) sweep.fail('language: "Discard changes" did not take the refused value back');
}

async function searchDay(sweep: Sweep, search: GermanSearch): Promise<void> {
  const day = sweep.scripts(DAY_GESTURES);
  await sweep.openTab('heute');
  await search.texts('heute');
  await sweep.capture('heute-en', 'heute-en');

  const toggleHelp = () => sweep.page.click('#panel-heute .tl-help');
  if ((await toggleHelp()) && (await sweep.waitFor('#panel-heute .tl-help[aria-expanded="true"]'))) {
    await search.texts('heute:legende');
    await toggleHelp();
  } else {
    sweep.fail('language: the Zeichenerklärung did not open in the English window');
  }

  await search.tooltips('heute');

  if (await day.selectMinutes(SELECTION_FROM_MINUTES, SELECTION_TO_MINUTES)) {
    // What the agents used in it comes from the main process.
    const hasUsage = await sweep.waitFor('#panel-heute .ai-line');
    if (!hasUsage) sweep.fail('language: the KI section of the selection did not arrive, so it was not searched');
    await search.texts('heute:auswahl');
    await day.clearSelection();
  } else {
    sweep.fail('language: the day view refused the selection');
  }
}

async function searchInsights(sweep: Sweep, search: GermanSearch): Promise<void> {
  const page = sweep.scripts(INSIGHTS_SCRIPTS);
  await sweep.openTab('auswertungen');
  for (let index = 0; ; index++) {
    const name = await page.clickDashboard(index);
    if (name === null) {
      if (index === 0) sweep.fail('language: "Insights" lists no dashboard');
      return;
    }
    // A chart is drawn once it knows its width.
    await sweep.page.painted();
    if (index === 0) await sweep.capture('auswertungen-en', 'auswertungen-en');
    await search.texts(`auswertungen:${name}`);
    await search.tooltips('auswertungen', `auswertungen:${name}`);
  }
}

async function searchPairingAndData(sweep: Sweep, search: GermanSearch): Promise<void> {
  for (const tab of ['koppeln', 'daten'] as const) {
    await sweep.openTab(tab);
    await search.texts(tab);
  }
  await search.tooltips('daten');
}

async function returnToGerman(sweep: Sweep) {
  const isPicked = await pickLanguage(sweep, 'de');
  const german = isPicked ? await saveAndReload(sweep) : null;
  const mainLanguageAfter = getLanguage();
  sweep.expectInTurn([
    [isPicked, 'language: German could not be picked again'],
    [german, 'language: saving German did not reload the window'],
    [
      german?.lang === 'de' && isDeepStrictEqual(german.tabLabels, TAB_LABELS_DE),
      `language: back in German the window shows ${json(german)}`,
    ],
  ]);
  if (mainLanguageAfter !== 'de') {
    sweep.fail(`language: the main process speaks "${mainLanguageAfter}" after saving German again`);
  }
  return { german, mainLanguageAfter };
}
