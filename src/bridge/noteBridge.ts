import type { NoteApi } from '../shared/bridge/noteApi.js';
import { listenerSlot } from './listenerSlot.js';
import { connect, expose } from './transport.js';

const { request, onPush } = connect();

const ask = <Answer>(channel: string, payload?: unknown) => request(channel, payload) as Promise<Answer>;

const novletNote: NoteApi = {
  getLocale: () => ask('note:locale'),
  getContext: () => ask('note:context'),
  save: (note) => ask('note:save', note),
  end: (note) => ask('note:end', note),
  getDraft: () => ask('note:draft'),
  keepDraft: (text) => ask('note:keep-draft', { text }),
  close: () => ask('note:close'),
  resize: (height) => ask('note:resize', { height }),
  onOpened: listenerSlot(onPush, { channel: 'note:opened', read: () => [] }),
};

expose('novletNote', novletNote);
