import type { ConfigIssue, TelemetryConsent } from '../../../shared/bridge/trackerApi.js';
import type { TrackerConfig } from '../../../shared/config/schema.js';
import { sameJson } from '../../../shared/model/sameJson.js';
import { isAmong, LOCAL, type Place, REMOTE_SECTIONS, type Section } from './sections.js';

/** The key of the configuration that an area of this computer, or one for all machines, edits. */
const EDITED_KEYS: ReadonlyMap<Section, keyof TrackerConfig> = new Map([
  ['presence', 'userActive'],
  ['windows', 'windows'],
  ['files', 'files'],
  ['mic', 'microphone'],
  ['wifi', 'wifi'],
  ['claude', 'claude'],
  ['codex', 'codex'],
  ['copilot', 'copilot'],
  ['git', 'git'],
  ['g:appearance', 'ui'],
  ['g:general', 'retentionDays'],
  ['g:notes', 'notes'],
  ['g:colours', 'colours'],
  ['g:privacy', 'telemetry'],
]);

/** The configuration as the user edits it, beside the saved one and what the last save refused. */
export class WorkingCopy {
  /** The cards write into it. A merge replaces its sections, so nothing that waits for an answer may hold on to one. */
  readonly config: TrackerConfig;
  issues: readonly ConfigIssue[] = [];
  #saved: TrackerConfig;

  constructor(saved: TrackerConfig) {
    this.config = structuredClone(saved);
    this.#saved = saved;
  }

  get isDirty(): boolean {
    return !sameJson(this.config, this.#saved);
  }

  isChanged(place: Place): boolean {
    return !sameJson(slice(this.config, place), slice(this.#saved, place));
  }

  isSavedHost(id: string): boolean {
    return this.#saved.remote.hosts.some((host) => host.id === id);
  }

  /** Takes over a newer saved state. A section that was edited since `base` stays as the user has it, as a whole. */
  merge(fresh: TrackerConfig, base = this.#saved): void {
    for (const key of Object.keys(fresh) as (keyof TrackerConfig)[]) {
      if (sameJson(this.config[key], base[key])) Object.assign(this.config, { [key]: structuredClone(fresh[key]) });
    }
    this.#saved = fresh;
  }

  /** Sections that were saved without the form are no unsaved edit, and replace one. */
  takeSaved(sections: { readonly telemetry: TelemetryConsent } | Pick<TrackerConfig, 'remote'>): void {
    Object.assign(this.config, structuredClone(sections));
    this.#saved = { ...this.#saved, ...sections };
    this.issues = this.issues.filter((issue) => !Object.keys(sections).some((key) => liesAt(issue, key)));
  }

  /** The message of the first refusal at that path or below it. */
  issueFor(path: string): string | undefined {
    return this.issues.find((issue) => liesAt(issue, path))?.message;
  }

  hasIssue({ machine, section }: Place): boolean {
    return this.issues.some(({ path }) => {
      const place = this.locate(path);
      return place?.machine === machine && place.section === section;
    });
  }

  /** The area of the first refusal; null when there is none or it belongs to no area. */
  get firstIssuePlace(): Place | null {
    return this.locate(this.issues[0]?.path ?? '');
  }

  /** The area in which the value at a path is edited. */
  locate(path: string): Place | null {
    const [key, list, position, part] = path.split('.');
    if (key === 'remote' && list === 'hosts') {
      const host = this.config.remote.hosts[Number(position)];
      return host ? { machine: host.id, section: isAmong(REMOTE_SECTIONS, part) ? part : 'connection' } : null;
    }
    const [section] = [...EDITED_KEYS].find(([, edited]) => edited === key) ?? [];
    return section ? { machine: LOCAL, section } : null;
  }

  /** A list lost an entry: its refusals go with it, and those behind it follow their entries. */
  entryRemoved(listPath: string, removed: number): void {
    this.issues = this.issues.flatMap((issue) => {
      if (!issue.path.startsWith(`${listPath}.`)) return [issue];
      const [position, ...rest] = issue.path.slice(listPath.length + 1).split('.');
      const index = Number(position);
      if (index === removed) return [];
      return [index > removed ? { ...issue, path: [listPath, index - 1, ...rest].join('.') } : issue];
    });
  }
}

function liesAt(issue: ConfigIssue, path: string): boolean {
  return issue.path === path || issue.path.startsWith(`${path}.`);
}

/** What an area edits of a configuration. */
function slice(config: TrackerConfig, { machine, section }: Place): unknown {
  if (machine === LOCAL) {
    const key = EDITED_KEYS.get(section);
    return key && config[key];
  }
  const host = config.remote.hosts.find(({ id }) => id === machine);
  if (host === undefined || !isAmong(REMOTE_SECTIONS, section)) return undefined;
  return section === 'connection' ? [host.label, host.enabled, host.sshAlias, host.importHistory] : host[section];
}
