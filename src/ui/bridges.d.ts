import type { NoteApi } from '../shared/bridge/noteApi.js';
import type { PairingApi } from '../shared/bridge/pairingApi.js';
import type { TrackerApi } from '../shared/bridge/trackerApi.js';

declare global {
  /** The main window's only road to the main process. */
  const tracker: TrackerApi;
  /** The note window's. */
  const novletNote: NoteApi;
  /** The pairing prompt's. */
  const novletPairing: PairingApi;
}
