import { probeCalendarHint, recordDayBefore, unpairCalendars } from './areas/calendarHint.js';
import { probeInsights } from './areas/insights.js';
import { probeLanguage } from './areas/language.js';
import { probeNotesPanel } from './areas/notesPanel.js';
import { probeNoteWindow } from './areas/noteWindow.js';
import {
  probeAllowedQuestion,
  probeDeclinedQuestion,
  probePairingWays,
  probeRemovedAddress,
} from './areas/oneClickPairing.js';
import { probeOverview } from './areas/overview.js';
import { probePairingArea } from './areas/pairingArea.js';
import { probePinnedColours } from './areas/pinnedColours.js';
import { probeRailUpdate } from './areas/railUpdate.js';
import { probeRemoteHost, probeSettingsNavigation, probeWifiCard } from './areas/settings.js';
import { probeRefusedSave, probeUnsavedSetting } from './areas/settingsEdits.js';
import { probeTheme } from './areas/theme.js';
import { probeWordmark } from './areas/wordmark.js';
import { probeAiCompact, probeAiUsage } from './dayView/aiSection.js';
import { probeAppColumns } from './dayView/appColumns.js';
import { probeBlockSelection } from './dayView/blockSelection.js';
import { probeCloud } from './dayView/cloud.js';
import { probeCost } from './dayView/cost.js';
import { probeEmptyDay } from './dayView/emptyDay.js';
import { probeFensterAll } from './dayView/fensterAll.js';
import { probeFiles } from './dayView/files.js';
import { probeFilesBox } from './dayView/filesBox.js';
import { probeGitMarks } from './dayView/gitMarks.js';
import { probeHeadStrip } from './dayView/headStrip.js';
import { probeLegend } from './dayView/legend.js';
import { probeLegendHeads } from './dayView/legendHeads.js';
import { probeMicrophone } from './dayView/microphone.js';
import { probeNestedHint } from './dayView/nestedHint.js';
import { probeNoCodexDay } from './dayView/noCodexDay.js';
import { probePanelBands } from './dayView/panelBands.js';
import { probePanelLimits } from './dayView/panelLimits.js';
import { probePanelScroll } from './dayView/panelScroll.js';
import { probePanelSearch } from './dayView/panelSearch.js';
import {
  pictureAgentTooltips,
  pictureApps,
  pictureCost,
  pictureDarkDay,
  pictureFiles,
  pictureSessionHeads,
  pictureWifi,
} from './dayView/pictures.js';
import { probeSelection } from './dayView/selection.js';
import { probeSessionTitles } from './dayView/sessionTitles.js';
import { probeSharedColours } from './dayView/sharedColours.js';
import { probeSplitter } from './dayView/splitter.js';
import { probeSshColumn } from './dayView/sshColumn.js';
import { probeTimelineKeys } from './dayView/timelineKeys.js';
import { probeWide } from './dayView/wide.js';
import { probeWifi } from './dayView/wifi.js';
import { probeZoom } from './dayView/zoom.js';
import { pictureDay, pictureOtherAreas, probeConsent, probeHelpIntro, showWindow } from './firstVisit.js';
import type { Step } from './steps.js';

/** Every area once, and the day as it opens. */
const FIRST_PHASE: readonly Step[] = [
  { run: showWindow, time: 'renderMs' },
  { run: probeConsent, reading: 'consent', time: 'renderMs' },
  { run: probeHelpIntro, reading: 'helpIntro', time: 'renderMs' },
  { run: pictureOtherAreas, time: 'renderMs' },
  { run: pictureDay, time: 'screenshotMs' },
  { run: probeInsights, time: 'insightsYesterdayMs' },

  { run: probeZoom, reading: 'zoom', time: 'zoomMs' },
  { run: probeLegendHeads, reading: 'legendHeads', time: 'legendHeadsMs' },
  { run: probeSelection, reading: 'selection', time: 'selectionMs' },
  { run: probeCloud, reading: 'cloud', time: 'cloudMs' },

  { run: probeMicrophone, reading: 'microphone', time: 'microphoneMs' },
  { run: probeWifi, reading: 'wifi', time: 'wifiMs' },

  { run: pictureWifi, time: 'wifiMs' },

  { run: probeWifiCard, reading: 'wifi', time: 'wifiMs' },
  { run: probeRemoteHost, time: 'wifiMs' },
  { run: probeSettingsNavigation, time: 'wifiMs' },
  { run: probeSshColumn },

  { run: probeCost, reading: 'cost', time: 'costMs' },

  { run: pictureCost, time: 'costMs' },

  { run: probeAiCompact, time: 'aiUsageMs' },
  { run: probeAiUsage, reading: 'aiUsage', time: 'aiUsageMs' },

  { run: probeSplitter },

  { run: probeSessionTitles, reading: 'sessionTitles', time: 'sessionTitlesMs' },
];

/** The rest of the day view, and two days that lack something. */
const SECOND_PHASE: readonly Step[] = [
  { run: pictureSessionHeads },
  { run: pictureAgentTooltips },
  { run: probeSharedColours, reading: 'sharedColours', time: 'sharedColoursMs' },
  { run: probeGitMarks, reading: 'gitMarks', time: 'gitMarksMs' },
  { run: probeHeadStrip },
  { run: probeNestedHint, time: 'nestedHintMs' },
  { run: probeTimelineKeys, time: 'timelineKeysMs' },
  { run: probePanelScroll, time: 'timelineKeysMs' },
  { run: probePinnedColours, reading: 'pinnedColours', time: 'pinnedColoursMs' },
  { run: probeUnsavedSetting, time: 'pinnedColoursMs' },
  { run: probeRefusedSave, time: 'pinnedColoursMs' },
  { run: probeFiles, reading: 'files', time: 'filesMs' },
  { run: pictureFiles, time: 'filesMs' },
  { run: probeFilesBox, reading: 'filesBox', time: 'filesBoxMs' },
  { run: probePanelBands, reading: 'panelBands', time: 'panelBandsMs' },
  { run: probePanelSearch, reading: 'panelSearch', time: 'panelSearchMs' },
  { run: probePanelLimits, reading: 'panelLimits', time: 'panelLimitsMs' },
  { run: probeBlockSelection, reading: 'blockSelection', time: 'blockSelectionMs' },
  { run: probeWide, reading: 'wide', time: 'wideMs' },
  { run: pictureApps, time: 'legendMs' },
  { run: probeAppColumns, reading: 'appColumns', time: 'legendMs' },
  { run: probeLegend, reading: 'legend', time: 'legendMs' },
  { run: probeFensterAll, reading: 'legend', time: 'legendMs' },
  { run: pictureDarkDay, time: 'legendMs' },
  { run: probeNoCodexDay, reading: 'noCodexDay', time: 'noCodexDayMs' },
  { run: probeEmptyDay, reading: 'emptyNotes', time: 'emptyNotesMs' },
  // The page loads anew here: whatever relies on the state of the day view comes before.
  { run: probeLanguage, reading: 'language', time: 'languageMs' },
  { run: probeTheme, reading: 'theme', time: 'themeMs' },
];

/** What changes the recorded days, the tokens or the API, and with them the numbers that the others compare. */
const THIRD_PHASE: readonly Step[] = [
  { run: recordDayBefore, time: 'calendarHintMs' },
  { run: unpairCalendars, time: 'calendarHintMs' },
  { run: probePairingWays, time: 'calendarHintMs' },
  { run: probeDeclinedQuestion, time: 'calendarHintMs' },
  { run: probeAllowedQuestion, time: 'calendarHintMs' },
  { run: probeRemovedAddress, time: 'calendarHintMs' },
  { run: probeCalendarHint, time: 'calendarHintMs' },
  { run: probeRailUpdate, time: 'railUpdateMs' },
  { run: probeOverview },
  { run: probePairingArea, time: 'pairingMs' },
  { run: probeWordmark },
  { run: probeNotesPanel, reading: 'notesPanel', time: 'notesPanelMs' },
];

export const MAIN_WINDOW_STEPS: readonly Step[] = [...FIRST_PHASE, ...SECOND_PHASE, ...THIRD_PHASE];

/** They need nothing of the main window, and run whatever became of it. */
export const NOTE_WINDOW_STEPS: readonly Step[] = [
  { run: probeNoteWindow, reading: 'noteWindow', time: 'noteWindowMs' },
];
