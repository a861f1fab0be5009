import {
  type BlockOf,
  type DemoAlternative,
  type DemoBlock,
  type DemoScenario,
  type DemoWorld,
  TERMINAL_APP,
} from './format.js';
import type { Finding, Place } from './problems.js';
import { byId, unknownHost } from './worldFindings.js';

/** What a day names and the world does not have. */
export function referenceFindings({ wifi = [], blocks }: DemoScenario, world: DemoWorld): Finding[] {
  return [
    ...(typeof wifi === 'string'
      ? network(world, wifi, ['wifi'])
      : wifi.flatMap((stay, j) => network(world, stay.network, ['wifi', j, 'network']))),
    ...blocks.flatMap((block, i) => blockFindings(world, block, ['blocks', i])),
  ];
}

function blockFindings(world: DemoWorld, block: DemoBlock | DemoAlternative, place: Place): Finding[] {
  switch (block.kind) {
    case 'ide':
      return [
        ...application(world, block.app, [...place, 'app']),
        ...workTree(world, place, block.repository, block.worktree),
        ...(block.terminal === undefined ? [] : application(world, TERMINAL_APP, [...place, 'terminal'])),
      ];
    case 'ssh':
      return [...application(world, TERMINAL_APP, place), ...remoteCheckout(world, block, place)];
    case 'browser':
    case 'mail':
    case 'chat':
      return application(world, block.app, [...place, 'app']);
    case 'meeting':
      return application(world, block.app, [...place, 'app'], block.microphone !== false);
    case 'agent':
      return workTree(world, place, block.repository, block.worktree);
    case 'switching':
      return block.between.flatMap((each, j) => blockFindings(world, each, [...place, 'between', j]));
    case 'note':
      return block.repository === undefined ? [] : workTree(world, place, block.repository);
    case 'break':
      return [];
  }
}

function network(world: DemoWorld, id: string, place: Place): Finding[] {
  return byId(world.wifi, id) ? [] : [[place, `unknown network "${id}"`]];
}

function application({ applications }: DemoWorld, id: string, place: Place, needsMicrophone = false): Finding[] {
  const found = applications.get(id);
  if (!found) return [[place, `unknown application "${id}"; known: ${[...applications.keys()].join(', ')}`]];
  if (needsMicrophone && !found.microphone) return [[place, `application "${id}" has no "microphone" in world.json`]];
  return [];
}

function workTree({ repositories }: DemoWorld, place: Place, id: string, worktree?: string): Finding[] {
  const found = byId(repositories, id);
  if (!found) {
    const known = repositories.map((repository) => repository.id).join(', ');
    return [[[...place, 'repository'], `unknown repository "${id}"; known: ${known}`]];
  }
  if (worktree === undefined || byId(found.worktrees, worktree)) return [];
  return [[[...place, 'worktree'], `repository "${id}" has no worktree "${worktree}"`]];
}

function remoteCheckout(world: DemoWorld, { host, repository }: BlockOf<'ssh'>, place: Place): Finding[] {
  if (!byId(world.remoteHosts, host)) return [unknownHost(world, host, [...place, 'host'])];
  const found = byId(world.repositories, repository);
  if (!found) return workTree(world, place, repository);
  if (found.remoteCheckouts.some((checkout) => checkout.host === host)) return [];
  const message = `repository "${repository}" has no checkout on host "${host}" (remoteCheckouts in world.json)`;
  return [[[...place, 'repository'], message]];
}
