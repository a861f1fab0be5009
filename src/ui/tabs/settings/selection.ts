import type { TrackerConfig } from '../../../shared/config/schema.js';
import { GLOBAL_SECTIONS, isAmong, LOCAL, LOCAL_SECTIONS, type Place, type Section, sectionsOf } from './sections.js';

/** What the settings show. */
export interface Selection extends Place {
  /** The form for a new machine stands in the place of the area. */
  readonly isAdding: boolean;
}

/** A machine at its first area. */
export function machineSelection(machine: string): Selection {
  return { machine, section: sectionsOf(machine)[0], isAdding: false };
}

/** An area for all machines leaves the picked machine as it is. */
export function placeSelection(current: Selection, { machine, section }: Place): Selection {
  return { machine: isAmong(GLOBAL_SECTIONS, section) ? current.machine : machine, section, isAdding: false };
}

/** Where a link from elsewhere in the window leads: to this computer, or to an area for all machines. */
export function linkedSelection(current: Selection, key: string): Selection {
  if (!isAmong<Section>([...LOCAL_SECTIONS, ...GLOBAL_SECTIONS], key)) return machineSelection(LOCAL);
  return placeSelection(current, { machine: LOCAL, section: key });
}

/** A host can leave the form while it is picked. */
export function normalizeSelection(current: Selection, config: TrackerConfig): Selection {
  const exists = current.machine === LOCAL || config.remote.hosts.some(({ id }) => id === current.machine);
  return exists ? current : { ...machineSelection(LOCAL), isAdding: current.isAdding };
}

/** Equal for two selections that show the same card. */
export function viewKey({ machine, section, isAdding }: Selection): string {
  return isAdding ? '+' : `${machine}|${section}`;
}
