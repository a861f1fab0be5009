import { type Assistant, type AssistantMaterial, noModelError } from '../../core/brain/assistant.js';
import { DEFAULT_BRAIN_SETTINGS } from '../../core/brain/settingsStore.js';
import { validateQuestion } from '../../core/ipc/assistantRequests.js';
import { fieldOf } from '../../core/ipc/payload.js';
import { dayKeyBounds, validateDayKey } from '../../core/ipc/rangeRequests.js';
import { errorText } from '../../shared/base/text.js';
import { brainProblemOf } from '../../shared/brain/errors.js';
import type { BrainProblem, BrainResult } from '../../shared/bridge/assistant.js';
import { t } from '../../shared/i18n/texts.js';
import { refusal } from './answers.js';
import { type IpcContext, NOT_AVAILABLE, type TrackerHandlers } from './ipcContext.js';

/** The language-model assistant: its settings, proposals and questions. */
export function assistantChannels({ assistant = NO_ASSISTANT, host, nowMs = Date.now, repos }: IpcContext) {
  const requestsOut = new Set<AbortController>();

  /** Asks with an abort of its own, since one wish to cancel ends everything that is out. */
  const ask = async <Value>(call: (material: AssistantMaterial) => Promise<Value>): Promise<BrainResult<Value>> => {
    const request = new AbortController();
    requestsOut.add(request);
    try {
      const value = await call({
        read: (question) => host.read(question),
        repos: repos?.() ?? (await host.read((runtime) => runtime.repositories())),
        nowMs: nowMs(),
        signal: request.signal,
      });
      return { ok: true, value };
    } catch (error) {
      return noAnswer(errorText(error), brainProblemOf(error));
    } finally {
      requestsOut.delete(request);
    }
  };

  return {
    'brain:get': () => assistant.settings(),

    'brain:save': async (payload) => {
      try {
        return { ok: true, value: await assistant.save(payload) };
      } catch (error) {
        return refusal(errorText(error));
      }
    },

    'brain:models': async () => {
      try {
        return { ok: true, value: await assistant.models() };
      } catch (error) {
        return refusal(errorText(error));
      }
    },

    'brain:cancel': () => {
      for (const request of requestsOut) request.abort();
      return undefined;
    },

    'brain:propose': async (payload) => {
      const dayKey = validateDayKey(fieldOf(payload, 'dayKey'));
      if (!dayKey.ok) return noAnswer(t({ de: 'Kein gültiger Tag.', en: 'Not a valid day.' }), 'none');
      const request = { dayStartMs: dayKeyBounds(dayKey.value).fromMs, topics: fieldOf(payload, 'topics') };
      return ask((material) => assistant.propose(request, material));
    },

    'brain:ask': async (payload) => {
      const question = validateQuestion(payload);
      if (!question.ok) return noAnswer(question.error.message, 'none');
      return ask((material) => assistant.ask(question.value, material));
    },
  } satisfies Partial<TrackerHandlers>;
}

const noModel = () => Promise.reject(noModelError());

const NO_ASSISTANT: Assistant = {
  settings: async () => ({
    ...DEFAULT_BRAIN_SETTINGS,
    hasKey: false,
    hasClaudeKey: false,
    keyUnreadable: false,
    claudeKeyUnreadable: false,
    encryptionAvailable: false,
    vaultLocked: false,
  }),
  save: async () => {
    throw new Error(t(NOT_AVAILABLE));
  },
  models: noModel,
  propose: noModel,
  ask: noModel,
};

function noAnswer(message: string, problem: BrainProblem) {
  return { ...refusal(message), problem };
}
