import type { DayViewHost } from '../contract.js';
import { readCollapsedWorkspaces } from '../storedChoices.js';
import { AgentTrack } from './agentTrack.js';
import { filesTrack } from './filesTrack.js';
import { gitTrack } from './gitTrack.js';
import { notesTrack } from './notesTrack.js';
import { presenceTrack } from './presenceTrack.js';
import { sshTrack } from './sshTrack.js';
import type { Tracks } from './track.js';
import { wifiTrack } from './wifiTrack.js';
import { WindowTrack } from './windowTrack.js';

export function createTracks(view: DayViewHost): Tracks {
  // A workspace in which several agents worked is folded in all of their tracks.
  const folded = readCollapsedWorkspaces();
  return {
    aktiv: presenceTrack(view),
    notizen: notesTrack(view),
    fenster: new WindowTrack(view),
    claude: new AgentTrack(view, 'claude', folded),
    codex: new AgentTrack(view, 'codex', folded),
    copilot: new AgentTrack(view, 'copilot', folded),
    git: gitTrack(view),
    dateien: filesTrack(view),
    wlan: wifiTrack(view),
    ssh: sshTrack(view),
  };
}
