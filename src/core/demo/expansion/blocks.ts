import type { Span } from '../../../shared/attribution/spans.js';
import { MINUTE_MS } from '../../../shared/base/time.js';
import { MAX_NOTE_SPAN_MS } from '../../../shared/model/notes.js';
import type { AudioCaptureData, SshSessionData } from '../../../shared/model/signals.js';
import { capturingKey } from '../../microphone/captureKey.js';
import { audioCaptureId, sshSessionId } from '../../model/signalIds.js';
import { localSpan, localTime } from '../calendar.js';
import type { BlockOf, DemoBlock } from '../data/format.js';
import { byId } from '../data/worldFindings.js';
import { makeRandom, stableUuid } from '../random.js';
import { buildClaudeSession, buildCodexSession } from './agentSessions.js';
import { sshChooser, switchingChooser, workChooser } from './choosers.js';
import { blockSeed, type DayDraft, onHost } from './dayDraft.js';
import { checkout, gitActivity } from './gitActivity.js';
import { fill, pushSegment, windowData } from './windows.js';
import { findWorkTree, localWorkTree, repositoryContextKey } from './workTrees.js';

/** How long a window stays in front on average. */
export const DEFAULT_SEGMENT_MINUTES = { ide: 4, ssh: 4, browser: 3, mail: 2.5, chat: 2 } as const;

const CHECKOUT_DELAY_MS = { ide: 20_000, ssh: 40_000 } as const;
const MICROPHONE_DELAY_MS = 20_000;
const MICROPHONE_LEAD_MS = 10_000;
const SSH_TERMINAL = 'pts/0';

/** Adds to the day what the block at this index of its scenario leaves behind. */
export function addBlock(day: DayDraft, block: DemoBlock, index: number): void {
  if (block.kind === 'note') {
    addNote(day, block, index);
    return;
  }
  const span = localSpan(day.date, block);
  if (span === null) return;
  day.blockSpans.push(span);
  if (block.kind === 'break') day.breaks.push({ ...span, locked: block.locked, suspend: block.suspend });
  else if (block.kind === 'agent') addSession(day, block, index);
  else addForeground(day, block, index, span);
}

function addForeground(
  day: DayDraft,
  block: Exclude<DemoBlock, BlockOf<'note' | 'break' | 'agent'>>,
  index: number,
  span: Span,
): void {
  const seed = blockSeed(day.scenario, index);
  day.foregroundSpans.push(span);
  switch (block.kind) {
    case 'ide':
      addEditorWork(day, block, index, span);
      break;
    case 'ssh':
      addRemoteWork(day, block, index, span);
      break;
    case 'meeting':
      pushSegment(day, span, windowData(day, block.app, block.title));
      addMicrophone(day, block, span);
      break;
    case 'switching': {
      const random = makeRandom(`${seed}/switching/${block.seed}`);
      fill(day, span, block.segmentSeconds * 1000, random, switchingChooser(day, block.between, random));
      break;
    }
    default: {
      const random = makeRandom(seed);
      fill(day, span, segmentMs(block), random, workChooser(day, block, random));
    }
  }
}

function segmentMs({ kind, segmentMinutes }: BlockOf<keyof typeof DEFAULT_SEGMENT_MINUTES>): number {
  return (segmentMinutes ?? DEFAULT_SEGMENT_MINUTES[kind]) * MINUTE_MS;
}

function addEditorWork(day: DayDraft, block: BlockOf<'ide'>, index: number, span: Span): void {
  const tree = localWorkTree(day.world, block);
  const random = makeRandom(blockSeed(day.scenario, index));
  checkout(day, tree, block.branch, span.beginMs + CHECKOUT_DELAY_MS.ide);
  fill(day, span, segmentMs(block), random, workChooser(day, block, random));
  gitActivity(day, tree, block, index, random);
}

function addRemoteWork(day: DayDraft, block: BlockOf<'ssh'>, index: number, span: Span): void {
  const host = byId(day.world.remoteHosts, block.host);
  const tree = findWorkTree(day.world, block.repository, null, block.host);
  if (!host || !tree) throw new Error(`demo: no checkout of ${block.repository} on host ${block.host}`);
  const random = makeRandom(blockSeed(day.scenario, index));
  checkout(day, tree, block.branch, span.beginMs + CHECKOUT_DELAY_MS.ssh);
  fill(day, span, segmentMs(block), random, sshChooser(day, block, tree, host, random));
  gitActivity(day, tree, block, index, random);

  const { user } = host;
  const data: SshSessionData = { user, tty: SSH_TERMINAL, from: day.world.device, via: 'wtmpdb', endReason: 'logout' };
  const id = sshSessionId(user, SSH_TERMINAL, span.beginMs);
  day.rows.push(onHost(host.id, { id, type: 'ssh.session', ...span, data }));
}

function addMicrophone(day: DayDraft, block: BlockOf<'meeting'>, meeting: Span): void {
  const microphone = day.world.applications.get(block.app)?.microphone;
  if (microphone === undefined || block.microphone === false) return;
  const span = block.microphone
    ? localSpan(day.date, block.microphone)
    : { beginMs: meeting.beginMs + MICROPHONE_DELAY_MS, endMs: meeting.endMs - MICROPHONE_LEAD_MS };
  if (span === null) return;
  const { processName, packageId, fileName = '' } = microphone;
  const inPackage = packageId === undefined ? {} : { packageId };
  const data: AudioCaptureData = { ProcessName: processName, FileName: fileName, ...inPackage, source: 'microphone' };
  const id = audioCaptureId(capturingKey({ processName, ...inPackage }), span.beginMs);
  day.rows.push({ id, type: 'audio.capture', ...span, data });
}

function addSession(day: DayDraft, block: BlockOf<'agent'>, index: number): void {
  const build = block.agent === 'claude-code' ? buildClaudeSession : buildCodexSession;
  const cwd = localWorkTree(day.world, block).path;
  const session = build(block, { date: day.date, cwd, seed: blockSeed(day.scenario, index), nowMs: day.nowMs });
  if (session !== undefined) day.sessions.push(session);
}

function addNote(day: DayDraft, { at, to = at, text, repository }: BlockOf<'note'>, index: number): void {
  const time = localTime(day.date, at);
  const span = localSpan(day.date, { from: at, to });
  // The day on which the clocks go back is longer than a note may be.
  const endMs = span === null ? null : Math.min(span.endMs, time + MAX_NOTE_SPAN_MS);
  const writtenMs = endMs ?? time;
  day.blockSpans.push({ beginMs: time, endMs: writtenMs });
  day.notes.push({
    id: stableUuid(`${day.scenario.id}/note/${index}`),
    time,
    endMs,
    noEnd: false,
    text,
    workspace: repository === undefined ? null : repositoryContextKey(day.world, repository),
    createdMs: writtenMs,
    updatedMs: writtenMs,
  });
}
