import type { TrackerConfig } from '../../../../shared/config/schema.js';
import { t } from '../../../../shared/i18n/texts.js';
import type { RemoteHostStatus } from '../../../../shared/model/trackerStatus.js';
import { append, el } from '../../../shared/elements.js';
import { card } from '../card.js';
import type { SettingsFrame } from '../frame.js';
import { NOT_SAVED_YET } from '../navEntries.js';
import { type RemoteSection, sectionName } from '../sections.js';

const NOT_YET = { de: 'Andere Rechner kann Novlet noch nicht lesen.', en: 'Novlet cannot read other machines yet.' };

/** Holds the place of the cards of remote hosts and of their live status. It lives as long as the settings area. */
export class RemoteHostsCard {
  constructor(readonly frame: SettingsFrame) {}

  /** The area is shown and loaded: the live status starts. */
  activate(): void {}

  deactivate(): void {}

  setWindowHidden(_hidden: boolean): void {}

  /** Reads the live status at once, as after a save. */
  refreshStatus(): void {}

  /** The status nodes of the drawing before are gone. */
  beginRender(): void {}

  /** Undefined for a host that is only in the form. */
  statusOf(_hostId: string): RemoteHostStatus | undefined {
    return undefined;
  }

  /** A new element that shows the live status of a host until the next drawing. */
  statusNode(_hostId: string): HTMLElement {
    return el('span', 'remote-status is-unknown', t(NOT_SAVED_YET));
  }

  /** The card of one area of the host at that position of `remote.hosts`. */
  buildSection(_config: TrackerConfig, _index: number, section: RemoteSection): HTMLElement {
    return append(card(`remote-${section}`, sectionName(section)).card, el('p', 'hint', t(NOT_YET)));
  }

  buildAdd(_config: TrackerConfig): HTMLElement {
    const title = t({ de: 'Rechner hinzufügen', en: 'Add machine' });
    return append(card('remote-add', title).card, el('p', 'hint', t(NOT_YET)));
  }
}
