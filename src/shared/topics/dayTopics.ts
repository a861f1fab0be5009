import { trackOfAgent } from '../agents/tracks.js';
import { type DayCommit, type DayEvidence, type DayEvidenceInput, markEvidence } from './dayEvidence.js';
import { MinuteGrid, type MinuteRow } from './minuteRow.js';
import { UNCLEAR_TOPIC_ID } from './topic.js';
import { type DayTopic, TopicList } from './topicList.js';
import type { WordsOf } from './topicWords.js';
import { attachWindows, type SeenWindow, type TopicWindow } from './windowTopics.js';
import type { WordStatistics } from './wordStatistics.js';

export interface DayTopicsInput extends DayEvidenceInput {
  readonly statistics: WordStatistics;
  readonly wordsOf: WordsOf;
  /** Begin of the first minute, on a minute line of the day. */
  readonly gridFromMs: number;
  readonly minuteCount: number;
}

export interface DayTopics {
  /** In the order in which they were made; "unclear" is the last. */
  readonly topics: ReadonlyMap<string, DayTopic>;
  readonly topicsByContext: ReadonlyMap<string, readonly DayTopic[]>;
  readonly rows: readonly MinuteRow[];
  /** In the order of their first minute. */
  readonly windows: ReadonlyMap<string, TopicWindow>;
  readonly commits: ReadonlyMap<string, DayCommit>;
}

/** What the day was about: its agent sessions and meetings, and what the windows name besides. */
export function buildDayTopics(input: DayTopicsInput): DayTopics {
  const { statistics, folding, wordsOf } = input;
  const grid = new MinuteGrid(input.gridFromMs, input.minuteCount);
  const evidence = markEvidence(grid, input);
  const windows = seenWindows(grid, evidence, input);
  const topics = new TopicList((name) => wordsOf(name).filter((word) => !statistics.isNoise(word)));
  addSessionsAndMeetings(topics, grid, evidence, input);
  const attached = attachWindows(windows, { topics, rows: grid.rows, statistics, folding });
  topics.ensure({ id: UNCLEAR_TOPIC_ID, kind: 'unclear', name: '', context: '' });
  return {
    topics: topics.byId,
    topicsByContext: topics.byContext,
    rows: grid.rows,
    windows: new Map(attached.map((window) => [window.key, window])),
    commits: evidence.commits,
  };
}

/** The meeting's own name, for a list in which every meeting would begin with the same word. */
export function meetingName(label: string): string {
  return label.replace(/^Besprechung:\s*/, '');
}

/** Finds the top window of every minute and the minutes of every window. */
function seenWindows(
  grid: MinuteGrid,
  { windows }: DayEvidence,
  { statistics, wordsOf }: DayTopicsInput,
): SeenWindow[] {
  const minutesByKey = new Map<string, number[]>();
  for (const row of grid.rows) {
    let longestMs = Number.NEGATIVE_INFINITY;
    for (const [key, ms] of row.foreground) {
      if (ms > longestMs) {
        row.topWindow = key;
        longestMs = ms;
      }
      const minutes = minutesByKey.get(key);
      if (minutes) minutes.push(row.index);
      else minutesByKey.set(key, [row.index]);
    }
  }
  return [...minutesByKey].map(([key, minutes]) => {
    const { app, title } = windows.get(key) ?? { app: '', title: '' };
    const words = wordsOf(title);
    return {
      key,
      app,
      title,
      minutes,
      words: words.filter((word) => !statistics.isNoise(word)),
      ignoredWords: words.filter(statistics.isNoise),
    };
  });
}

function addSessionsAndMeetings(
  topics: TopicList,
  grid: MinuteGrid,
  { sessions, meetings }: DayEvidence,
  { folding }: DayTopicsInput,
): void {
  for (const { prompts, agents, meeting } of grid.rows) {
    for (const id of [...prompts, ...agents]) {
      const session = topics.byId.has(id) ? undefined : sessions.get(id);
      if (!session) continue;
      const context = folding.keyForPath(session.project);
      topics.ensure({ id, kind: 'session', name: session.title, context, agent: trackOfAgent(session.agent) });
    }
    if (meeting !== '') {
      topics.ensure({ id: meeting, kind: 'meeting', name: meetingName(meetings.get(meeting) ?? ''), context: '' });
    }
  }
}
