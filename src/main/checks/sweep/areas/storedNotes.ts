import type { NoteStore } from '../../../../core/store/contract.js';
import { MINUTE_MS } from '../../../../shared/base/time.js';
import { type Note, newNoteId, runningNoteAt } from '../../../../shared/model/notes.js';
import type { Stage } from '../stage.js';

/** The notes of the synthetic day as the store has them: what the checks of the notes compare a page with. */
export class StoredNotes {
  constructor(private readonly stage: Pick<Stage, 'host' | 'clock' | 'dayStartMs'>) {}

  /** The begin of the run's current minute. */
  get minuteMs(): number {
    return Math.floor(this.stage.clock.now() / MINUTE_MS) * MINUTE_MS;
  }

  get(id: string): Promise<Note | null> {
    return this.#use((store) => store.getNote(id));
  }

  all(): Promise<Note[]> {
    return this.#use((store) => store.notesBetween(this.stage.dayStartMs, this.stage.clock.now() + MINUTE_MS));
  }

  async withText(text: string): Promise<Note | null> {
    return (await this.all()).find((note) => note.text === text) ?? null;
  }

  async running(): Promise<Note | null> {
    return runningNoteAt(await this.all(), this.stage.clock.now());
  }

  /** Writes one that has no end yet, and answers its id. */
  async begin(time: number, text: string): Promise<string> {
    const id = newNoteId();
    const note = { id, time, endMs: null, noEnd: false, text, workspace: null, createdMs: time, updatedMs: time };
    await this.#use((store) => store.saveNote(note));
    return id;
  }

  async end(id: string, endMs: number): Promise<void> {
    await this.#use((store) => store.updateNote(id, { endMs }, this.stage.clock.now()));
  }

  async endRunning(): Promise<void> {
    for (let note = await this.running(); note; note = await this.running()) {
      await this.end(note.id, note.time + MINUTE_MS);
    }
  }

  async delete(id: string): Promise<void> {
    await this.#use((store) => store.deleteNote(id));
  }

  #use<Result>(action: (store: NoteStore) => Result): Promise<Result> {
    return this.stage.host.use(({ store }) => action(store));
  }
}

/** Whole minutes up to the end of a note, from its begin or another time; null without an end. */
export function minutesUntilEnd(note: Note | null, fromMs = note?.time ?? 0): number | null {
  return note?.endMs ? Math.round((note.endMs - fromMs) / MINUTE_MS) : null;
}
