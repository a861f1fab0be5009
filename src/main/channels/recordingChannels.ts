import { failureText } from '../../core/ipc/failureText.js';
import { fieldOf } from '../../core/ipc/payload.js';
import { toUiNote } from '../../core/ipc/uiDay.js';
import { toUiStatus } from '../../core/ipc/uiStatus.js';
import { validatePauseMinutes } from '../../core/ipc/windowRequests.js';
import { validateNoteId, validateNoteUpdateRequest } from '../../core/notes/noteRequests.js';
import { errorText } from '../../shared/base/text.js';
import { type BilingualText, t } from '../../shared/i18n/texts.js';
import { refusal } from './answers.js';
import type { IpcContext, TrackerHandlers } from './ipcContext.js';

/** The pause of the recording, and the user's notes. */
export function recordingChannels({ host, nowMs = Date.now }: IpcContext) {
  const status = () => toUiStatus(host.status());
  return {
    'tracker:pause': async (payload) => {
      const minutes = validatePauseMinutes(payload);
      if (minutes.ok) await host.use((runtime) => runtime.pause(minutes.value));
      return status();
    },

    'tracker:resume': async () => {
      await host.use((runtime) => runtime.resume());
      return status();
    },

    'tracker:note-update': async (payload) => {
      const request = validateNoteUpdateRequest(payload, nowMs());
      if (!request.ok) return refusal(request.error.message);
      try {
        const note = await host.use(({ store }) => store.updateNote(request.value.id, request.value.patch, Date.now()));
        return note === null ? refusal(t(NOTE_GONE)) : { ok: true, value: toUiNote(note) };
      } catch (error) {
        // The store names the field in front of the sentence.
        const problem = errorText(error).replace(/^.*?\): /s, '');
        return refusal(failureText({ de: 'Nicht gespeichert', en: 'Not saved' }, problem));
      }
    },

    'tracker:note-delete': async (payload) => {
      const id = validateNoteId(fieldOf(payload, 'id'));
      if (!id.ok) return refusal(id.error.message);
      const wasThere = await host.use((runtime) => runtime.deleteNote(id.value));
      return wasThere ? { ok: true, value: true } : refusal(t(NOTE_GONE));
    },
  } satisfies Partial<TrackerHandlers>;
}

const NOTE_GONE: BilingualText = { de: 'Die Notiz gibt es nicht mehr.', en: 'The note no longer exists.' };
