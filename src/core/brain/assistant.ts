import { readFile, stat } from 'node:fs/promises';
import type { AttrSession } from '../../shared/attribution/attrSignal.js';
import { errorText } from '../../shared/base/text.js';
import { expandTimesheetExport, type TimesheetExportFile } from '../../shared/booking/timesheetExport.js';
import {
  type BrainCandidate,
  candidatesForDay,
  candidatesFromTopics,
  parseProposalTopics,
} from '../../shared/brain/candidates.js';
import { BrainError, cancelledText } from '../../shared/brain/errors.js';
import type { BrainAnswer, BrainProposal, BrainProvider, BrainSettingsView } from '../../shared/bridge/assistant.js';
import { dayKeyOf } from '../../shared/i18n/formatters.js';
import { t } from '../../shared/i18n/texts.js';
import type { RepoInfo } from '../../shared/model/repo.js';
import type { QuestionRequest } from '../ipc/assistantRequests.js';
import { MAX_DAY_SIGNALS } from '../ipc/uiDay.js';
import type { SignalStore } from '../store/contract.js';
import { brainCalls } from './brainCalls.js';
import { prepareBrainDay, proposeBrainDay } from './dayProposal.js';
import { askBrain, rangeFacts } from './question.js';
import { type RecordedDay, withMargin } from './recordedDay.js';
import { parseBrainSettingsChange } from './settingsChange.js';
import { BrainSettingsStore, type Cipher } from './settingsStore.js';

const BRAIN_TIMEOUT_MS = 300_000;
/** A year of bookings takes some hundred kilobytes. */
const MAX_EXPORT_BYTES = 16 * 1024 * 1024;

/** The language-model assistant. It sends nothing before it is asked; `brainProblemOf` reads its failures. */
export interface Assistant {
  settings(): Promise<BrainSettingsView>;
  /** Rejects a change it refuses. */
  save(change: unknown): Promise<BrainSettingsView>;
  models(): Promise<readonly string[]>;
  propose(request: ProposalRequest, material: AssistantMaterial): Promise<BrainProposal>;
  ask(request: QuestionRequest, material: AssistantMaterial): Promise<BrainAnswer>;
}

export interface ProposalRequest {
  readonly dayStartMs: number;
  /** As the window sent them. */
  readonly topics: unknown;
}

export interface AssistantMaterial {
  /** Asks the recording of the moment, which a saved setting may replace between two days. */
  readonly read: <Value>(question: (recording: Recording) => Value) => Promise<Value>;
  readonly repos: readonly RepoInfo[];
  readonly nowMs: number;
  /** The user has cancelled. */
  readonly signal: AbortSignal;
}

interface Recording {
  readonly store: Pick<SignalStore, 'queryRange'>;
  agentSessions(fromMs: number, toMs: number): readonly AttrSession[];
}

/** @param folder holds the settings and the encrypted keys */
export function createAssistant(folder: string, cipher: Cipher): Assistant {
  const store = new BrainSettingsStore(folder, cipher);

  /** Only who has stored a key is asked for the password that opens it. */
  const keyOf = async (provider: BrainProvider) => {
    if (!store.hasKey(provider)) return undefined;
    await cipher.openVault?.();
    if (store.vaultLocked()) throw new BrainError(t(LOCKED), 'retry');
    return store.key(provider);
  };

  const setUp = async (signal: AbortSignal) => {
    const settings = store.read();
    if (settings.model === '') throw noModelError();
    const key = await unlessCancelled(keyOf(settings.provider), signal);
    const calls = brainCalls(settings, key, { timeoutMs: BRAIN_TIMEOUT_MS, signal });
    return { calls, exportFile: settings.exportFile };
  };

  return {
    async settings() {
      await cipher.askVault?.();
      return viewOf(store);
    },

    async save(change) {
      const checked = parseBrainSettingsChange(change);
      await (checked.apiKey ? cipher.openVault?.() : cipher.askVault?.());
      store.save(checked);
      return viewOf(store);
    },

    async models() {
      const settings = store.read();
      return brainCalls(settings, await keyOf(settings.provider)).models();
    },

    async propose({ dayStartMs, topics }, material) {
      const { calls, exportFile } = await setUp(material.signal);
      const candidates = exportFile
        ? await exportedCandidates(exportFile, dayStartMs)
        : candidatesFromTopics(parseProposalTopics(topics));
      const readDay = await dayReader(material, [dayStartMs]);
      const prompt = prepareBrainDay(await readDay(dayStartMs), candidates);
      if (prompt.presentMinutes === 0) throw new BrainError(t(NO_ACTIVITY), 'none');
      return {
        ...(await proposeBrainDay(prompt, (messages) => calls.propose(messages, candidates))),
        dayKey: dayKeyOf(dayStartMs),
        candidates: candidates.length,
        periods: prompt.periods,
        ...(prompt.cutAtMs !== undefined && { cutAtMs: prompt.cutAtMs }),
        digest: [...prompt.digest, ...sentOf(candidates)],
      };
    },

    async ask({ dayStarts, ...asked }, material) {
      const { calls } = await setUp(material.signal);
      const facts = await rangeFacts(dayStarts, await dayReader(material, dayStarts), material.signal);
      return { ...asked, facts, ...(await askBrain(asked.question, facts, calls.ask)) };
    },
  };
}

export function noModelError(): BrainError {
  return new BrainError(t({ de: 'Es ist kein Modell eingetragen.', en: 'No model is set.' }), 'settings');
}

/** The system's question for the password outlives the request. */
function unlessCancelled<Value>(work: Promise<Value>, signal: AbortSignal): Promise<Value> {
  return new Promise((resolve, reject) => {
    const cancel = () => reject(new BrainError(cancelledText(), 'cancelled'));
    if (signal.aborted) cancel();
    signal.addEventListener('abort', cancel, { once: true });
    work.then(resolve, reject);
  });
}

const LOCKED = {
  de: 'Dein Schlüssel ließ sich nicht lesen: Der Passwortspeicher deines Systems ist gesperrt.',
  en: 'Your key could not be read: the password store of your system is locked.',
};

const NO_ACTIVITY = {
  de: 'An diesem Tag wurde keine Aktivität aufgezeichnet.',
  en: 'No activity was recorded on this day.',
};

function viewOf(store: BrainSettingsStore): BrainSettingsView {
  const [openai, claude] = [store.keyState('openai'), store.keyState('claude')];
  return {
    ...store.read(),
    hasKey: openai === 'readable' || openai === 'locked',
    hasClaudeKey: claude === 'readable' || claude === 'locked',
    keyUnreadable: openai === 'unreadable',
    claudeKeyUnreadable: claude === 'unreadable',
    encryptionAvailable: store.encryptionAvailable(),
    vaultLocked: store.vaultLocked(),
  };
}

/** What goes out with the candidates, for the user to read. */
function sentOf(candidates: readonly BrainCandidate[]): string[] {
  if (candidates.length === 0) return [];
  const targets = t({ de: 'Ziele: ', en: 'Targets: ' }) + candidates.map(({ label }) => label).join(', ');
  const texts = candidates.flatMap(({ label, examples }) => examples.map((text) => `${label}: "${text}"`));
  const heading = t({ de: 'Buchungstexte:', en: 'Booking texts:' });
  return ['', targets, ...(texts.length === 0 ? [] : ['', heading, ...texts])];
}

/** The sessions of all days are read once: each reading goes through every stored session. */
async function dayReader({ read, repos, nowMs }: AssistantMaterial, dayStarts: readonly number[]) {
  const period = withMargin(Math.min(...dayStarts), Math.max(...dayStarts));
  const sessions = await read((recording) => recording.agentSessions(period.fromMs, period.toMs));
  return async (dayStartMs: number): Promise<RecordedDay> => {
    const signals = await read(({ store }) =>
      store.queryRange({ ...withMargin(dayStartMs), limit: MAX_DAY_SIGNALS + 1 }),
    );
    const cutAtMs = signals[MAX_DAY_SIGNALS]?.beginMs;
    return { dayStartMs, signals: signals.slice(0, MAX_DAY_SIGNALS), cutAtMs, sessions, repos, nowMs };
  };
}

async function exportedCandidates(file: string, dayStartMs: number): Promise<BrainCandidate[]> {
  try {
    // The path is typed by hand: a device or a pipe would never end.
    const found = await stat(file);
    if (!found.isFile() || found.size > MAX_EXPORT_BYTES) throw new Error('not a file, or too large');
    const exported: TimesheetExportFile = JSON.parse(await readFile(file, 'utf8'));
    return candidatesForDay(exported.entity, expandTimesheetExport(exported), dayStartMs);
  } catch (error) {
    const what = t({ de: 'Der Buchungsexport ließ sich nicht lesen', en: 'The bookings export could not be read' });
    throw new Error(`${what}: ${errorText(error)}`);
  }
}
