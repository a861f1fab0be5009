import { SETTINGS_SCRIPTS } from '../../../../shared/sweep/areas/settings.js';
import type { Sweep } from '../sweep.js';
import { json } from '../wording.js';
import { openSettings } from './settings.js';

const IDLE_LABEL = 'Pause ab';
/** The run has saved 5. */
const EDITED_IDLE_MINUTES = 7;

const REJECTED_LABEL = 'Eingaben prüfen alle (Sekunden)';
/** The link to the field follows the sentence without a blank. */
const REJECTED_STATUS = `Nichts gespeichert. „${REJECTED_LABEL}“: Bitte eine ganze Zahl von 1 bis 60 eingeben.Zum Feld`;

export async function probeUnsavedSetting(sweep: Sweep): Promise<void> {
  const page = sweep.scripts(SETTINGS_SCRIPTS);
  await openSettings(sweep, 'presence');
  const edited = (await page.typeNumber(IDLE_LABEL, EDITED_IDLE_MINUTES)) && (await page.isMarkedUnsaved());
  await sweep.openTab('heute');
  const markedAway = await page.isMarkedUnsaved();
  await sweep.openTab('einstellungen');
  const kept = await page.field(IDLE_LABEL);
  await sweep.capture('einstellungen-ungespeichert', 'einstellungenUngespeichert');
  await page.discard();
  const discarded = await page.field(IDLE_LABEL);
  await sweep.openTab('heute');

  const typed = String(EDITED_IDLE_MINUTES);
  sweep.expectInTurn([
    [
      edited && markedAway && kept?.value === typed && kept.marked,
      `an unsaved setting did not survive a tab switch: ${json({ edited, markedAway, kept })}`,
    ],
    [
      discarded && discarded.value !== typed && !discarded.marked,
      `"Änderungen verwerfen" kept the unsaved setting: ${json(discarded)}`,
    ],
  ]);
}

export async function probeRefusedSave(sweep: Sweep): Promise<void> {
  const page = sweep.scripts(SETTINGS_SCRIPTS);
  await openSettings(sweep, 'presence');
  await page.typeNumber(REJECTED_LABEL, 0);
  const status = await page.save();
  await sweep.capture('einstellungen-abgelehnt', 'einstellungenAbgelehnt');
  const field = await page.focusedField();
  const isDiscarded = await page.discard();
  await sweep.openTab('heute');

  sweep.expect([
    [
      status === REJECTED_STATUS && field?.focusedLabel === REJECTED_LABEL && field.focusedInvalid && field.fineVisible,
      `a rejected save was not reported at its field: ${json({ status, ...field })}`,
    ],
    [isDiscarded, '"Änderungen verwerfen" did not take the refused value back'],
  ]);
}
