import type { UiTab } from '../shared/bridge/status.js';
import type { Area, DataArea, DayViewArea, InsightsArea, PairingArea, SettingsArea } from './areaContract.js';
import { AgentsTab } from './tabs/agents/agentsTab.js';
import { DataTab } from './tabs/data/dataTab.js';
import { DayViewTab } from './tabs/dayView/dayViewTab.js';
import { LazyInsights } from './tabs/insights/lazyInsights.js';
import { PairingTab } from './tabs/pairing/pairingTab.js';
import { LazySettings } from './tabs/settings/lazySettings.js';

export interface Areas extends Readonly<Record<UiTab, Area>> {
  readonly heute: DayViewArea;
  readonly auswertungen: InsightsArea;
  readonly einstellungen: SettingsArea;
  readonly koppeln: PairingArea;
  readonly daten: DataArea;
}

export function createAreas(panelOf: (tab: UiTab) => HTMLElement): Areas {
  return {
    heute: new DayViewTab(panelOf('heute')),
    agenten: new AgentsTab(panelOf('agenten')),
    auswertungen: new LazyInsights(panelOf('auswertungen')),
    koppeln: new PairingTab(panelOf('koppeln')),
    einstellungen: new LazySettings(panelOf('einstellungen')),
    daten: new DataTab(panelOf('daten')),
  };
}
