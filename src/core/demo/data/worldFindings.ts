import type { DemoWorld } from './format.js';
import type { Finding, Place } from './problems.js';

/** Where a world of the right shape contradicts itself. */
export function* worldFindings(world: DemoWorld): Generator<Finding> {
  const { customers, projects, repositories, tickets } = world;
  yield* duplicateIds('customers', customers);
  yield* duplicateIds('projects', projects);
  const workTrees = repositories.flatMap((repository) => [repository, ...repository.worktrees]);
  yield* duplicateIds('repositories', workTrees, 'repository or worktree id');
  yield* duplicateIds('wifi', world.wifi);
  yield* duplicateIds('remoteHosts', world.remoteHosts);

  for (const [i, { customer }] of projects.entries()) {
    if (!byId(customers, customer)) yield [['projects', i, 'customer'], `unknown customer "${customer}"`];
  }
  for (const [i, { project, task }] of tickets.entries()) {
    const tasks = byId(projects, project)?.tasks;
    if (tasks === undefined) yield [['tickets', i, 'project'], `unknown project "${project}"`];
    else if (!tasks.some(({ code }) => code === task)) {
      yield [['tickets', i, 'task'], `project "${project}" has no task "${task}"`];
    }
  }
  for (const [i, { project, remoteCheckouts }] of repositories.entries()) {
    if (!byId(projects, project)) yield [['repositories', i, 'project'], `unknown project "${project}"`];
    const place = ['repositories', i, 'remoteCheckouts'];
    const hosts = remoteCheckouts.map(({ host }) => host);
    for (const [j, host] of hosts.entries()) {
      if (!byId(world.remoteHosts, host)) yield unknownHost(world, host, [...place, j, 'host']);
    }
    // A block names the host, not the clone.
    for (const host of repeated(hosts)) yield [place, `two checkouts on host "${host}"`];
  }
}

export function byId<Item extends { readonly id: string }>(items: readonly Item[], id: string): Item | undefined {
  return items.find((item) => item.id === id);
}

export function unknownHost({ remoteHosts }: DemoWorld, host: string, place: Place): Finding {
  const known = remoteHosts.map(({ id }) => id).join(', ') || 'none (remoteHosts in world.json)';
  return [place, `unknown remote host "${host}"; known: ${known}`];
}

function duplicateIds(field: string, items: readonly { readonly id: string }[], what = 'id'): Finding[] {
  return repeated(items.map(({ id }) => id)).map((id) => [[field], `duplicate ${what} "${id}"`]);
}

function repeated(values: readonly string[]): string[] {
  return [...new Set(values.filter((value, index) => values.indexOf(value) < index))];
}
