import type { BilingualText } from '../../../shared/i18n/texts.js';
import {
  type BlockOf,
  type DemoAlternative,
  type DemoRemoteHost,
  TERMINAL_APP,
  type WindowWork,
} from '../data/format.js';
import { drawFrom, type Random } from '../random.js';
import type { DayDraft } from './dayDraft.js';
import { saveWhile } from './fileSaves.js';
import { checkout } from './gitActivity.js';
import { type Chooser, windowData } from './windows.js';
import { type DemoWorkTree, localWorkTree } from './workTrees.js';

/** Without the address of the mailbox, which would count among the keywords of the day. */
const INBOX: BilingualText = { de: 'Posteingang', en: 'Inbox' };

const FILE_CHANGE_SHARE = 0.45;
const COMMAND_SHARE = { ide: 0.15, ssh: 0.35 } as const;
/** Beside a weight of next to nothing, the draw for another alternative would never end. */
const MAX_ALTERNATIVE_DRAWS = 1000;

export function workChooser(day: DayDraft, work: WindowWork, random: Random): Chooser {
  if (work.kind === 'ide') return ideChooser(day, work, random);
  const texts = work.kind === 'mail' ? [INBOX[day.language], ...work.subjects] : work.titles;
  return () => windowData(day, work.app, drawFrom(random, texts));
}

function ideChooser(day: DayDraft, work: Extract<WindowWork, { kind: 'ide' }>, random: Random): Chooser {
  const tree = localWorkTree(day.world, work);
  const nextFile = fileRotation(work.files, random);
  return (segment) => {
    const command = drawCommand(work, random);
    if (command !== null) return windowData(day, TERMINAL_APP, command, tree.folder);
    const file = nextFile();
    saveWhile(day, tree, file, segment, random);
    return windowData(day, work.app, file.slice(file.lastIndexOf('/') + 1), tree.folder);
  };
}

/** Whatever the terminal shows here, the files change over there. */
export function sshChooser(
  day: DayDraft,
  block: BlockOf<'ssh'>,
  tree: DemoWorkTree,
  { user, sshAlias, home }: DemoRemoteHost,
  random: Random,
): Chooser {
  const folder = `${tree.path}/`.startsWith(`${home}/`) ? `~${tree.path.slice(home.length)}` : tree.path;
  const prompt = `${user}@${sshAlias}: ${folder}`;
  const nextFile = fileRotation(block.files, random);
  return (segment) => {
    saveWhile(day, tree, nextFile(), segment, random);
    const command = drawCommand(block, random);
    if (command !== null) return windowData(day, TERMINAL_APP, command, prompt);
    return { ...windowData(day, TERMINAL_APP, ''), WindowTitle: prompt };
  };
}

/** Goes from one alternative to another by their weights, never to the same one. */
export function switchingChooser(day: DayDraft, between: readonly DemoAlternative[], random: Random): Chooser {
  const choosers = between.map((work): Chooser => {
    const choose = workChooser(day, work, random);
    if (work.kind !== 'ide') return choose;
    const tree = localWorkTree(day.world, work);
    return (segment) => {
      checkout(day, tree, work.branch, segment.beginMs);
      return choose(segment);
    };
  });
  const weights = between.map(({ weight }) => weight);
  let current = -1;
  return (segment) => {
    current = drawAnother(weights, current, random);
    const choose = choosers[current];
    if (choose === undefined) throw new Error('demo: nothing to switch between');
    return choose(segment);
  };
}

function drawAnother(weights: readonly number[], previous: number, random: Random): number {
  const total = weights.reduce((sum, weight) => sum + weight, 0);
  for (let draws = 0; draws < MAX_ALTERNATIVE_DRAWS; draws++) {
    const drawn = indexAt(weights, random() * total);
    if (drawn !== previous) return drawn;
  }
  return (previous + 1) % weights.length;
}

function indexAt(weights: readonly number[], position: number): number {
  let rest = position;
  for (const [index, weight] of weights.entries()) {
    rest -= weight;
    if (rest < 0) return index;
  }
  return weights.length - 1;
}

/** Answers the file that is worked on, which now and then becomes another one. */
function fileRotation(files: readonly string[], random: Random): () => string {
  let current = files[0] ?? '';
  return () => {
    if (random() < FILE_CHANGE_SHARE) current = drawFrom(random, files);
    return current;
  };
}

/** Now and then one of the commands. An empty list is as good as none. */
function drawCommand({ kind, terminal = [] }: Pick<BlockOf<'ide' | 'ssh'>, 'kind' | 'terminal'>, random: Random) {
  return terminal.length > 0 && random() < COMMAND_SHARE[kind] ? drawFrom(random, terminal) : null;
}
