import { isDeepStrictEqual } from 'node:util';
import { SETTINGS_SCRIPTS } from '../../../../shared/sweep/areas/settings.js';
import { probeWifi } from '../dayView/wifi.js';
import type { Sweep } from '../sweep.js';
import { json } from '../wording.js';

const WIFI_SETTINGS_LABELS = [
  'WLAN aufzeichnen (nur Netzwerknamen, keine Hardware-Adressen)',
  'Umliegende WLANs aufzeichnen',
];

/** Nothing connects to it: the run has no shell to connect with. */
const SETTINGS_TEST_HOST = 'tester@buildbox.test';
const REMOTE_SECTIONS = ['connection', 'git', 'claude', 'codex', 'copilot', 'files', 'sessions'];

/** Nine of this computer, six for all machines. */
const SETTINGS_SECTION_COUNT = 15;
/** Between them they hold fields, rules, chips and lists of folders. */
const SETTINGS_DARK_SECTIONS = ['windows', 'files', 'g:colours'];

/** Opens the settings on that card; false when they have none. */
export async function openSettings(sweep: Sweep, section: string): Promise<boolean> {
  await sweep.openTab('einstellungen');
  return (await sweep.scripts(SETTINGS_SCRIPTS).showSection(section)) === true;
}

/** The run records no networks. Answers the reading of those in the day, with the boxes of this card. */
export async function probeWifiCard(sweep: Sweep) {
  await openSettings(sweep, 'wifi');
  const card = await sweep.scripts(SETTINGS_SCRIPTS).wifiCard();
  const boxes = card?.boxes ?? [];
  const labels = boxes.map(({ label }) => label);
  sweep.expectInTurn([
    [card?.title === 'WLAN', 'the settings have no WLAN card'],
    [isDeepStrictEqual(labels, WIFI_SETTINGS_LABELS), `the WLAN card offers ${json(labels)}`],
    [
      !boxes[0]?.checked && boxes[1]?.disabled,
      'the WLAN card does not show the collector as off, with the second box disabled',
    ],
  ]);
  const wifi = sweep.readingOf(probeWifi);
  return wifi && { ...wifi, settings: boxes };
}

/** The host only ever exists in the form. */
export async function probeRemoteHost(sweep: Sweep): Promise<void> {
  const page = sweep.scripts(SETTINGS_SCRIPTS);
  await sweep.openTab('einstellungen');
  const form = await page.openRemoteAdd();
  sweep.expectInTurn([
    [form?.title === 'Rechner hinzufügen', 'the settings offer no "Rechner hinzufügen"'],
    [
      form?.machines === 1 && form.picker && form.historyChecked && form.addButton,
      `"Rechner hinzufügen" is incomplete: ${json(form)}`,
    ],
  ]);

  const added = await page.addHost(SETTINGS_TEST_HOST);
  // The hint of the focused entry would cover the outcome of the test.
  await sweep.page.blur();
  await sweep.capture('einstellungen-rechner-verbindung', 'einstellungen-rechner-verbindung');
  await page.showSection('git');
  await sweep.capture('einstellungen-rechner-git', 'einstellungen-rechner-git');
  await page.discard();
  const machines = await page.countMachines();
  await page.pickLocal();
  sweep.expectInTurn([
    [
      added?.machines === 2 &&
        added.picked === SETTINGS_TEST_HOST &&
        isDeepStrictEqual(added.sections, REMOTE_SECTIONS) &&
        added.bar.includes(`${SETTINGS_TEST_HOST} (neu)`),
      `an added remote host is not shown as one: ${json(added)}`,
    ],
    [machines === 1, `"Änderungen verwerfen" kept the added remote host (${machines} machines)`],
  ]);
}

/** Takes a picture of every card, and ends on the day. */
export async function probeSettingsNavigation(sweep: Sweep): Promise<void> {
  const page = sweep.scripts(SETTINGS_SCRIPTS);
  await sweep.openTab('einstellungen');
  const sections = (await page.sections()) ?? [];
  sweep.expect([
    [sections.length === SETTINGS_SECTION_COUNT, `the settings navigation lists ${json(sections)}`],
    [await page.navigationFits(), 'the settings navigation does not fit the window without scrolling'],
  ]);

  const picture = async (prefix: string, ids: readonly string[]) => {
    for (const id of ids) {
      const name = prefix + id.replace('g:', '');
      await page.showSection(id);
      await sweep.capture(name, name);
    }
  };
  const inDark = sections.filter((id) => SETTINGS_DARK_SECTIONS.includes(id));
  await sweep.inTheme('light', () => picture('einstellungen-', sections));
  await sweep.inTheme('dark', () => picture('einstellungen-dunkel-', inDark));
  await page.showSection('presence');
  await sweep.openTab('heute');
}
