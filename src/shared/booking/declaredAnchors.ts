import type { Absent } from '../attribution/attrSignal.js';
import { REPO_KEY_PREFIX, type WorkContext } from '../attribution/workContext.js';
import { anchorPair, type BookingAnchor } from './anchors.js';
import type { BookingTemplate } from './bookingTemplates.js';
import { TICKET_TOKEN_PREFIX } from './evidenceSources.js';

/** The weight of a ticket whose task was never booked, for the templates of its project. */
export const PROJECT_FALLBACK_WEIGHT = 0.5;

/** What the tenant's own data says about tickets and repositories. */
export interface TenantDeclarations {
  readonly tasks?: readonly TenantTask[];
  readonly projects?: readonly TenantProject[];
}

export interface TenantTask {
  readonly uuid?: string | Absent;
  readonly projectUuid?: string | Absent;
  /** The number of the work item that the task stands for. */
  readonly workItemId?: number | Absent;
  /** May be such a number as well. */
  readonly code?: string | Absent;
}

export interface TenantProject {
  readonly uuid: string;
  /** Names of repositories. */
  readonly repos: readonly string[];
}

export interface DeclaredAnchors {
  readonly anchors: readonly BookingAnchor[];
  /** The repositories that lead nowhere, for a person. */
  readonly problems: readonly string[];
}

type Template = Pick<BookingTemplate, 'key' | 'values'>;
type Context = Pick<WorkContext, 'key' | 'aliases'>;

export function declaredAnchors(
  { tasks = [], projects = [] }: TenantDeclarations,
  { templates }: { readonly templates: readonly Template[] },
  { contexts }: { readonly contexts: readonly Context[] },
): DeclaredAnchors {
  const anchors = new Map<string, BookingAnchor>();
  const problems: string[] = [];
  const add = (token: string, targets: readonly Template[], weight: number) => {
    for (const { key: templateKey } of targets) {
      const pair = anchorPair({ token, templateKey });
      if (weight <= (anchors.get(pair)?.weight ?? 0)) continue;
      anchors.set(pair, { token, templateKey, weight, source: 'erklaert', support: 0 });
    }
  };

  for (const task of tasks) {
    const ticket = ticketOfTask(task);
    if (ticket === '' || !task.uuid) continue;
    const token = TICKET_TOKEN_PREFIX + ticket;
    const own = templatesWith(templates, task.uuid);
    if (own.length > 0) add(token, own, 1);
    else add(token, templatesWith(templates, task.projectUuid), PROJECT_FALLBACK_WEIGHT);
  }
  for (const { uuid, repos } of projects) {
    const own = templatesWith(templates, uuid);
    for (const repo of repos) {
      const name = repo.trim().toLowerCase();
      if (name === '') continue;
      const [match, ...others] = contexts.filter((context) => isNamed(context, name));
      if (match === undefined) {
        problems.push(`repository "${repo}" of project ${uuid} matches no context`);
      } else if (others.length > 0) {
        const keys = [match, ...others].map(({ key }) => key).join(', ');
        problems.push(`repository "${repo}" of project ${uuid} is ambiguous: ${keys}`);
      } else if (own.length === 0) {
        problems.push(`project ${uuid} has no Schablone, so repository "${repo}" points nowhere`);
      } else add(match.key, own, 1);
    }
  }
  return { anchors: [...anchors.values()], problems };
}

/** The digits of the work item that a task stands for; empty for none. */
export function ticketOfTask({ workItemId, code }: TenantTask): string {
  if (workItemId && workItemId > 0 && Number.isSafeInteger(workItemId)) return String(workItemId);
  return /^#?([0-9]{4,6})$/.exec((code ?? '').trim())?.[1] ?? '';
}

/** The templates that book on the record with the uuid. */
function templatesWith(templates: readonly Template[], uuid: string | Absent): Template[] {
  const wanted = uuid?.toLowerCase();
  return templates.filter(({ values }) =>
    Object.values(values).some((value) => typeof value === 'string' && value.toLowerCase() === wanted),
  );
}

function isNamed({ key, aliases }: Context, name: string): boolean {
  return key === REPO_KEY_PREFIX + name || aliases.some((alias) => alias.toLowerCase() === name);
}
