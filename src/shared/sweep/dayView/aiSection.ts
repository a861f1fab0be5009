import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

export interface CompactAi {
  /** The names of the figures in the head line. */
  readonly parts: readonly string[];
  readonly blocks: number;
  readonly timeBars: number;
  readonly detailNodes: number;
  /** The text of the switch, a bar, and its `aria-expanded`. */
  readonly toggle: string;
}

/** One context and agent. */
export interface AiBlock {
  readonly label: string;
  readonly agent: string;
  /** The sessions that its head counts; its rows; those right under its head and bar; those on the screen. */
  readonly count: number;
  readonly sessions: number;
  readonly following: number;
  readonly visible: number;
  readonly expanded: string;
  readonly labels: readonly string[];
  readonly amount: string;
  /** In percent; -1 without a bar. */
  readonly barWidth: number;
  readonly kinds: readonly string[];
  readonly facts: string;
}

export interface AiSection {
  readonly scope: string;
  /** Only the notes stand above it. */
  readonly first: boolean;
  readonly title: string;
  readonly line: string;
  readonly parts: readonly string[];
  readonly legend: readonly string[];
  readonly rows: number;
  readonly logos: number;
  readonly subscriptions: number;
  readonly lineDu: string;
  readonly sessionRows: number;
  readonly sessionComplete: number;
  readonly sessionExtras: number;
  readonly tree: readonly AiBlock[];
  readonly cutCells: number;
  readonly sectionScrolls: boolean;
}

/** The session rows of the first block that folds: all, those gone after a click, those back after another. */
export interface AiFold {
  readonly foldChildren: number;
  readonly foldedHidden: number;
  readonly foldedExpanded: string;
  readonly reopened: number;
}

/** -1 without a block of Codex. */
export type CodexLayers = Readonly<Record<'codexUserMs' | 'codexAgentMs' | 'codexIdleMs', number>>;

export interface CodexBlock extends CodexLayers {
  readonly codexLabel: string;
  readonly tooltipTitle: string;
  readonly tooltipTable: boolean;
  readonly tooltipFields: string;
}

/** The usage lines in the heads of the tracks: what a screen reader says, and what fits. */
export interface AgentHeadLines {
  readonly codexHeadLabel: string;
  readonly codexHeadText: string;
  readonly claudeHeadLabel: string;
  readonly claudeHeadText: string;
  readonly headLineTitles: number;
}

export interface SelectedAi extends CodexLayers {
  /** The usage of the selection has arrived. */
  readonly ready: boolean;
  readonly scope: string;
  readonly text: string;
}

export const AI_SECTION_SCRIPTS = scriptGroup<{
  readCompact(): PageAnswer<CompactAi>;
  /** Answers the `aria-expanded` of the switch, a bar, and whether it has the focus. */
  openDetails(): string;
  readUsage(): PageAnswer<AiSection & AiFold & CodexBlock & AgentHeadLines>;
  /** Leaves no selection. */
  readSelection(fromMinutes: number, toMinutes: number): Promise<SelectedAi>;
  scrollPanelTo(place: 'titles' | 'top'): void;
}>('aiSection');
