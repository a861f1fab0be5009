import type { UiTab } from '../../../shared/bridge/status.js';
import type { BilingualText } from '../../../shared/i18n/texts.js';

// The run finds the window's controls by what they say, so these texts have to be the window's own.

export const DASHBOARD_TITLES = {
  Überblick: { de: 'Überblick', en: 'Overview' },
  Arbeitsrhythmus: { de: 'Arbeitsrhythmus', en: 'Work rhythm' },
  Arbeitsbereiche: { de: 'Arbeitsbereiche', en: 'Workspaces' },
  'Fokus & Unterbrechungen': { de: 'Fokus & Unterbrechungen', en: 'Focus & interruptions' },
  'Meetings & Kommunikation': { de: 'Meetings & Kommunikation', en: 'Meetings & communication' },
  'KI-Agenten': { de: 'KI-Agenten', en: 'AI agents' },
  'Orte (WLAN)': { de: 'Orte (WLAN)', en: 'Places (Wi-Fi)' },
} as const satisfies Record<string, BilingualText>;

const AGENT_COSTS = 'Token und Kosten nach Arbeitsbereich und Modell';

export const CARD_TITLES = {
  [AGENT_COSTS]: { de: AGENT_COSTS, en: 'Tokens and costs by workspace and model' },
  'Alle Kontexte': { de: 'Alle Kontexte', en: 'All contexts' },
} as const satisfies Record<string, BilingualText>;

export const LAYOUT_LABELS = {
  themen: { de: 'Themen', en: 'Topics' },
  ablauf: { de: 'Ablauf', en: 'Timeline' },
} as const satisfies Record<string, BilingualText>;

export const PAIR_BUTTON_LABEL: BilingualText = {
  de: 'Manuell koppeln mit Adresse und Token',
  en: 'Pair manually with address and token',
};

export interface OverviewView {
  readonly tab: 'heute';
  readonly mode: 'simple';
  readonly layout: keyof typeof LAYOUT_LABELS;
  readonly expand?: true;
}

export interface DetailsView {
  readonly tab: 'heute';
  readonly mode: 'details';
  readonly search?: string;
}

export interface InsightsView {
  readonly tab: 'auswertungen';
  readonly dashboard: keyof typeof DASHBOARD_TITLES;
  readonly card?: keyof typeof CARD_TITLES;
}

export interface AreaView {
  readonly tab: Exclude<UiTab, 'heute' | 'auswertungen'>;
  /** Unfolds the manual pairing. */
  readonly pair?: true;
}

/** `week` is the bar above the day view, alone. */
export type DemoShotView = OverviewView | DetailsView | InsightsView | AreaView | { readonly tab: 'week' };

export interface DemoShot {
  readonly name: string;
  /** For the authors of the handbook. */
  readonly purpose: string;
  /** The id of a scenario. For a picture of the insights it only names the story that it belongs to. */
  readonly day: string | null;
  readonly shot: DemoShotView;
}

const TOPICS: OverviewView = { tab: 'heute', mode: 'simple', layout: 'themen' };
const TIMELINE: OverviewView = { ...TOPICS, layout: 'ablauf' };
const DETAILS: DetailsView = { tab: 'heute', mode: 'details' };

/** The pictures in the order of the handbook's story. */
export const DEMO_SHOTS: readonly DemoShot[] = [
  {
    name: 'week',
    purpose: 'Week bar of the day view: every day of the first demo week with its active time, nothing booked yet',
    day: 'dev-day',
    shot: { tab: 'week' },
  },
  ...story('dev-day', [
    ['overview', TOPICS, 'Developer day, Überblick: what can be booked per topic in the evening, without a stopwatch'],
    ['details', DETAILS, 'Developer day, Details: the tracks of windows, files, git and meetings behind the topics'],
  ]),
  ...story('task-switching', [
    ['overview', TOPICS, 'Constantly interrupted, Überblick: one total per project despite the chaos'],
    [
      'topics-expanded',
      { ...TOPICS, expand: true },
      'Constantly interrupted, Überblick with every topic opened: the many short blocks',
    ],
    ['details', DETAILS, 'Constantly interrupted, Details: the fragmented timeline'],
    ['insights-focus', insights('Fokus & Unterbrechungen'), 'Insights "Focus & interruptions" over the demo weeks'],
  ]),
  ...story('meeting-overrun', [
    ['overview', TOPICS, 'Meeting longer than planned, Überblick: the real length of the meeting'],
    ['details', DETAILS, 'Meeting longer than planned, Details: the microphone track against the calendar entry'],
    [
      'insights-meetings',
      insights('Meetings & Kommunikation'),
      'Insights "Meetings & communication" over the demo weeks',
    ],
  ]),
  ...story('late-evening', [
    ['overview', TOPICS, 'Worked late, Überblick: the evening hours that are forgotten by the next morning'],
    ['timeline', TIMELINE, 'Worked late, Ablauf: the day in order, the evening block at its end'],
  ]),
  ...story('customer-site', [
    ['overview', TOPICS, 'At the customer, Überblick: the workshop day carried by Wi-Fi location and notes'],
    ['details', DETAILS, 'At the customer, Details: the Wi-Fi place and the notes of the day'],
    ['insights-places', insights('Orte (WLAN)'), 'Insights "Places (Wi-Fi)" over the demo weeks'],
  ]),
  ...story('agent-day', [
    ['overview', TOPICS, 'Day with AI agents, Überblick: the agent sessions per topic'],
    ['details', DETAILS, 'Day with AI agents, Details: the agent tracks next to the own work'],
    ['insights-agents', insights('KI-Agenten'), 'Insights "AI agents" over the demo weeks'],
    [
      'insights-agent-costs',
      insights('KI-Agenten', AGENT_COSTS),
      'Insights "AI agents", tokens and costs per workspace and model: the basis for passing AI costs on',
    ],
    [
      'details-ticket',
      { ...DETAILS, search: '2331' },
      'Day with AI agents, Details narrowed to ticket #2331: everything that names it, for the invoice',
    ],
  ]),
  ...story('on-call-night', [
    ['overview', TOPICS, 'On-call night, Überblick: the night call-out as its own topic'],
    ['details', DETAILS, 'On-call night, Details: the night hours in the tracks'],
  ]),
  ...story('weekend', [
    ['overview', TOPICS, 'Weekend, Überblick: the short weekend session'],
    ['insights-rhythm', insights('Arbeitsrhythmus'), 'Insights "Work rhythm" over the demo weeks'],
  ]),
  ...story('transfer-times', [
    ['overview', TOPICS, 'Two machines, Überblick: the work on the build server over SSH next to the notebook'],
    ['timeline', TIMELINE, 'Two machines, Ablauf: the day in order across both machines'],
  ]),
  ...story(null, [
    ['insights-overview', insights('Überblick'), 'Insights "Overview" over the demo weeks'],
    [
      'insights-workspaces',
      insights('Arbeitsbereiche'),
      'Insights "Workspaces": hours per workspace and day, fixed price against effort',
    ],
    [
      'insights-workspaces-table',
      insights('Arbeitsbereiche', 'Alle Kontexte'),
      'Insights "Workspaces", the table of all contexts with their hours',
    ],
    ['pairing', { tab: 'koppeln' }, 'Tab "Pairing": no calendar paired yet'],
    [
      'pairing-steps',
      { tab: 'koppeln', pair: true },
      'Tab "Pairing" with "Pair manually with address and token" unfolded: the steps',
    ],
  ]),
];

function story(day: string | null, pictures: readonly [name: string, DemoShotView, purpose: string][]): DemoShot[] {
  return pictures.map(([name, shot, purpose]) => ({
    name: day === null ? name : `${day}-${name}`,
    purpose,
    day,
    shot,
  }));
}

function insights(dashboard: InsightsView['dashboard'], card?: InsightsView['card']): InsightsView {
  return { tab: 'auswertungen', dashboard, ...(card && { card }) };
}
