import { agents } from './agents.js';
import { apps } from './apps.js';
import { code } from './code.js';
import { coverage } from './coverage.js';
import type { Dashboard } from './dashboardContext.js';
import { focus } from './focus.js';
import { meetings } from './meetings.js';
import { overview } from './overview.js';
import { placesDashboard } from './places.js';
import { rhythm } from './rhythm.js';
import { workspaces } from './workspaces.js';

/** In the order of the navigation; the first one is the default. */
export const DASHBOARDS: readonly [Dashboard, ...Dashboard[]] = [
  overview,
  rhythm,
  workspaces,
  focus,
  meetings,
  apps,
  agents,
  code,
  placesDashboard,
  coverage,
];
