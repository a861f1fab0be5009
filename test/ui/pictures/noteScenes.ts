import type { UiNoteContext } from '../../../src/shared/bridge/noteApi.js';
import type { UiLocale } from '../../../src/shared/bridge/status.js';
import type { StagedPage } from '../../support/pages.js';
import type { Scene } from './scenes.js';

const at = (hours: number, minutes: number) => new Date().setHours(hours, minutes, 0, 0);

const CONTEXT: UiNoteContext = {
  nowMs: at(11, 49),
  platform: 'linux',
  running: null,
  workspaces: ['kundenportal', 'lager-import', 'website'].map((label, slot) => ({
    key: `repo:${label}`,
    label,
    colour: { slot },
    minutes: 90 - slot * 30,
  })),
  foreground: 'repo:kundenportal',
  backAtMs: at(11, 10),
};

const form = (runningSinceMs?: number) => (locale: UiLocale) => ({
  page: 'note',
  bridge: 'noteBridge',
  answers: {
    'note:locale': locale,
    'note:context': {
      ...CONTEXT,
      ...(runningSinceMs && { running: { id: 'a', time: runningSinceMs, text: 'Telefonat zur Abrechnung' } }),
    },
    'note:draft': '',
    'note:resize': null,
  },
});

const submit = (page: StagedPage) => page.run(() => document.querySelector('form')?.requestSubmit());

export const NOTE_SCENES: readonly Scene[] = [
  { name: 'note-new', options: form(), sizes: [{ width: 520, height: 460 }] },
  { name: 'note-running', options: form(at(9, 40)), sizes: [{ width: 520, height: 420 }] },
  { name: 'note-refused', options: form(at(11, 49)), prepare: submit, sizes: [{ width: 520, height: 420 }] },
];
