import { z } from 'zod';
import { GIT_EVENT_KINDS, LOCAL_SOURCE, SOURCE_ID_PATTERN } from '../../../shared/model/signals.js';

// The files are written by hand, so every object is closed: a misspelt `commits` would otherwise give a day without
// commits, and nobody would know why.

export const TIME_PATTERN = /^([01]\d|2[0-3]):[0-5]\d$/;
export const WEEKDAYS = ['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun'] as const;
export const SWITCH_KINDS = ['ide', 'browser', 'mail', 'chat'] as const;
export const BLOCK_KINDS = [
  'ide',
  'ssh',
  'browser',
  'mail',
  'chat',
  'meeting',
  'agent',
  'switching',
  'break',
  'note',
] as const;

/** The application that shows every SSH login, and the commands that are run beside an editor. */
export const TERMINAL_APP = 'terminal';

const text = z.string().min(1);
const texts = z.array(text).min(1);
const time = z.string().regex(TIME_PATTERN, 'expected a local time "HH:MM", e.g. "08:10"');
const id = z.string().regex(/^[a-z0-9][a-z0-9-]*$/, 'expected an id of lower case letters, digits and "-"');
const linuxPath = z.string().regex(/^\/[^\\]*$/, 'expected an absolute Linux path, e.g. "/home/tamrul/src"');
const count = z.int().min(0);
const positive = z.number().positive();
const signal = z.int().min(0).max(100);
const span = { from: time, to: time };

export const localTextSchema = z.strictObject({ de: text, en: text });
const pair = localTextSchema;

const projectSchema = z.strictObject({
  id: z.string().regex(/^[A-Z][A-Z0-9]*$/, 'expected the project key in capitals, e.g. "PORTAL"'),
  customer: id,
  name: pair,
  tasks: z.array(z.strictObject({ code: text, name: pair })).min(1),
});

const ticketSchema = z.strictObject({
  number: z.string().regex(/^\d{4,6}$/, 'expected a ticket number of 4 to 6 digits'),
  project: text,
  task: text,
  title: pair,
});

const repositorySchema = z.strictObject({
  id,
  name: text,
  /** The main checkout, a Windows folder. */
  path: text,
  remote: text,
  project: text,
  defaultBranch: text.default('main'),
  worktrees: z.array(z.strictObject({ id, path: text })).default([]),
  remoteCheckouts: z.array(z.strictObject({ host: id, path: linuxPath })).default([]),
});

const applicationSchema = z.strictObject({
  process: text,
  fileName: text,
  /** With `{text}` for the document, page or subject and `{workspace}` for the folder that is worked in. */
  title: text,
  microphone: z
    .strictObject({ processName: text, packageId: text.optional(), fileName: z.string().optional() })
    .optional(),
});

const networkSchema = z.strictObject({
  id,
  ssid: text,
  auth: z.string().optional(),
  signal: signal.default(80),
  nearby: z.array(z.strictObject({ ssid: z.string(), signal, auth: text.optional() })).default([]),
});

const remoteHostSchema = z.strictObject({
  id: z
    .string()
    .regex(SOURCE_ID_PATTERN, 'expected a lower case slug of at most 32 characters, e.g. "build-01"')
    .refine((hostId) => hostId !== LOCAL_SOURCE, '"local" is reserved for this machine'),
  label: text,
  sshAlias: id,
  user: z.string().regex(/^[a-z_][a-z0-9_-]*$/, 'expected a Linux login name, e.g. "tamrul"'),
  home: linuxPath,
});

/** The person, the machines and the programs that all days share. Customers, projects and tickets are the calendar's. */
export const worldSchema = z.strictObject({
  $comment: text.optional(),
  company: pair,
  device: text,
  persona: z.strictObject({ name: pair, email: text, role: pair, department: text }),
  colleagues: z.array(z.strictObject({ id, name: pair, role: pair })),
  customers: z.array(z.strictObject({ id, code: pair, projectPrefix: pair, name: pair })),
  projects: z.array(projectSchema),
  tickets: z.array(ticketSchema),
  repositories: z.array(repositorySchema).min(1),
  applications: z.record(id, applicationSchema).transform((byId) => new Map(Object.entries(byId))),
  wifi: z.array(networkSchema),
  remoteHosts: z.array(remoteHostSchema).default([]),
});

const fileWork = { repository: id, branch: text.optional(), files: texts, terminal: z.array(text).optional() };
const ide = { kind: z.literal('ide'), app: id, worktree: id.optional(), ...fileWork };
const browser = { kind: z.literal('browser'), app: id.default('chrome'), titles: texts };
const mail = { kind: z.literal('mail'), app: id.default('outlook'), subjects: texts };
const chat = { kind: z.literal('chat'), app: id, titles: texts };
const windowSpan = { ...span, segmentMinutes: positive.optional() };
const weight = positive.default(1);

const commitSchema = z.strictObject({
  at: time,
  message: text,
  files: z.array(text).optional(),
  insertions: count.optional(),
  deletions: count.optional(),
});
const eventSchema = z.strictObject({
  at: time,
  kind: z.enum(GIT_EVENT_KINDS),
  ref: text,
  detail: z.string().default(''),
});
const git = { commits: z.array(commitSchema).default([]), events: z.array(eventSchema).default([]) };

const alternativeSchema = z.discriminatedUnion('kind', [
  z.strictObject({ ...ide, weight }),
  z.strictObject({ ...browser, weight }),
  z.strictObject({ ...mail, weight }),
  z.strictObject({ ...chat, weight }),
]);

export const blockSchema = z.discriminatedUnion('kind', [
  z.strictObject({ ...ide, ...windowSpan, ...git }),
  z.strictObject({ kind: z.literal('ssh'), host: id, ...fileWork, ...windowSpan, ...git }),
  z.strictObject({ ...browser, ...windowSpan }),
  z.strictObject({ ...mail, ...windowSpan }),
  z.strictObject({ ...chat, ...windowSpan }),
  z.strictObject({
    kind: z.literal('meeting'),
    ...span,
    app: id,
    title: text,
    microphone: z.union([z.strictObject(span), z.literal(false)], 'expected "from" and "to", or false').optional(),
    plannedFrom: time.optional(),
    plannedTo: time.optional(),
  }),
  z.strictObject({
    kind: z.literal('agent'),
    ...span,
    agent: z.enum(['claude-code', 'codex']),
    repository: id,
    worktree: id.optional(),
    title: text.optional(),
    model: text,
    subagentModel: text.optional(),
    /** Of one response of the model. */
    tokens: z
      .strictObject({ input: count, output: count, cacheRead: count.default(0), cacheWrite: count.default(0) })
      .optional(),
    prompts: z.array(z.strictObject({ at: time, text, until: time.optional() })).min(1),
  }),
  z.strictObject({
    kind: z.literal('switching'),
    ...span,
    seed: z.int().default(1),
    segmentSeconds: positive.default(45),
    between: z.array(alternativeSchema).min(2),
  }),
  z.strictObject({
    kind: z.literal('break'),
    ...span,
    locked: z.boolean().default(true),
    suspend: z.boolean().default(false),
  }),
  z.strictObject({ kind: z.literal('note'), at: time, to: time.optional(), text, repository: id.optional() }),
]);

/** One day. It has no date: `week` and `weekday` count from the day on which the demo is shown. */
export const scenarioSchema = z.strictObject({
  $comment: text.optional(),
  id,
  title: pair,
  pitch: pair,
  week: z.int().min(-52).max(0),
  weekday: z.enum(WEEKDAYS),
  featured: z.boolean().default(true),
  seed: z.int().default(1),
  machine: z.strictObject(span).optional(),
  wifi: z
    .union([id, z.array(z.strictObject({ network: id, ...span }))], 'expected a network id or a list of stays')
    .optional(),
  blocks: z.array(blockSchema).min(1),
});

export type DemoWorld = z.output<typeof worldSchema>;
export type DemoRemoteHost = z.output<typeof remoteHostSchema>;
export type DemoNetwork = z.output<typeof networkSchema>;
export type DemoScenario = z.output<typeof scenarioSchema>;
export type DemoBlock = z.output<typeof blockSchema>;
export type BlockOf<Kind extends DemoBlock['kind']> = Extract<DemoBlock, { kind: Kind }>;
export type DemoAlternative = z.output<typeof alternativeSchema>;
/** Work in one application, as a block or as an alternative of a `switching` block describes it. */
export type WindowWork = DemoAlternative | BlockOf<DemoAlternative['kind']>;

/** Wall times of a demo day. */
export interface WallSpan {
  readonly from: string;
  readonly to: string;
}

export function minutesOf(wallTime: string): number {
  if (!TIME_PATTERN.test(wallTime)) throw new RangeError(`not a local time: ${wallTime}`);
  return Number(wallTime.slice(0, 2)) * 60 + Number(wallTime.slice(3));
}
