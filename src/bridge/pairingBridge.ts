import type { UiPairingRequest } from '../shared/bridge/pairing.js';
import type { PairingApi } from '../shared/bridge/pairingApi.js';
import { isPlainObject } from '../shared/model/validation.js';
import { listenerSlot, readList } from './listenerSlot.js';
import { connect, expose } from './transport.js';

const { request, onPush } = connect();

const ask = <Answer>(channel: string, payload?: unknown) => request(channel, payload) as Promise<Answer>;

const novletPairing: PairingApi = {
  getInit: () => ask('pairing:init'),
  answer: (question, allow) => ask('pairing:answer', { request: question, allow }),
  close: () => ask('pairing:close'),
  resize: (height, requests) => ask('pairing:resize', { height, requests }),
  onRequests: listenerSlot(onPush, { channel: 'pairing:requests', read: readList<UiPairingRequest>, keep: 'last' }),
  onRevealed: listenerSlot<[focused: boolean]>(onPush, {
    channel: 'pairing:revealed',
    read: (payload) => [isPlainObject(payload) && payload['focused'] === true],
    keep: 'unheard',
    merge: ([unheard], [next]) => [unheard || next],
  }),
};

expose('novletPairing', novletPairing);
