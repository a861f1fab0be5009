import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { test } from 'node:test';
import vm from 'node:vm';
import type { IpcContext } from '../../src/main/channels/ipcContext.js';
import { registerIpcHandlers } from '../../src/main/channels/registerIpcHandlers.js';
import type { NoteApi } from '../../src/shared/bridge/noteApi.js';
import type { PairingApi } from '../../src/shared/bridge/pairingApi.js';
import type { TrackerApi } from '../../src/shared/bridge/trackerApi.js';

interface Request {
  readonly id: number;
  readonly channel: string;
  readonly payload?: unknown;
}

/** Runs a bridge script in a page of its own, in front of a main process that the test plays. */
function runBridge<Api extends object>(script: string, name: string) {
  const sent: Request[] = [];
  const errors: unknown[] = [];
  let receive: (message: string) => void = () => {};
  const page = vm.createContext({
    novletShell: {
      send: (text: string) => sent.push(JSON.parse(text)),
      receive: (run: typeof receive) => {
        receive = run;
      },
    },
    reportError: (error: unknown) => errors.push(error),
  });
  vm.runInContext(readFileSync(new URL(`../../src/bridge/${script}.js`, import.meta.url), 'utf8'), page);
  return {
    bridge: page[name] as Api,
    sent,
    errors,
    push: (channel: string, payload?: unknown) => receive(JSON.stringify({ kind: 'push', channel, payload })),
    answer: (value: unknown) => receive(JSON.stringify({ kind: 'answer', id: sent.at(-1)?.id, value })),
  };
}

/** A listener that notes what it hears; plain copies, since the page has objects of its own. */
function recorder() {
  const heard: unknown[][] = [];
  return { heard, listen: (...args: unknown[]) => void heard.push(JSON.parse(JSON.stringify(args))) };
}

test('the main window has one function for every channel that is answered', () => {
  const answered: string[] = [];
  const channels = {
    handle: (channel: string) => {
      answered.push(channel);
      return () => {};
    },
    on: () => () => {},
  };
  registerIpcHandlers({ shell: { app: {}, channels }, host: {}, trustedUrls: [] } as unknown as IpcContext);

  const { bridge, sent } = runBridge<Record<string, () => unknown>>('trackerBridge', 'tracker');
  const requests = Object.entries(bridge).filter(([name]) => !name.startsWith('on') && name !== 'reportRendered');
  for (const [, request] of requests) request();
  assert.deepEqual(sent.map(({ channel }) => channel).sort(), answered.sort());
});

test('what a caller leaves out is left out on the way', () => {
  const { bridge, sent } = runBridge<TrackerApi>('trackerBridge', 'tracker');
  void bridge.setDemoPaired();
  void bridge.setDemoPaired(false);
  void bridge.createToken('https://a.example');
  void bridge.testRemote('build', null);
  assert.deepEqual(
    sent.map(({ payload }) => payload),
    [{}, { paired: false }, { origin: 'https://a.example' }, { alias: 'build', claudeProjectsDir: null }],
  );
});

test('a copy is done only when the clipboard took it', async () => {
  const { bridge, answer } = runBridge<TrackerApi>('trackerBridge', 'tracker');
  const refused = bridge.copyToClipboard('');
  answer(false);
  await assert.rejects(refused, { message: 'The clipboard did not take the text.' });
  const taken = bridge.copyToClipboard('token');
  answer(true);
  assert.equal(await taken, undefined);
});

test('a listener that comes late hears what still counts', () => {
  const { bridge, push, errors } = runBridge<TrackerApi>('trackerBridge', 'tracker');
  push('tracker:window-visibility', false);
  push('tracker:window-visibility', true);
  push('tracker:window-visibility', 'no');
  push('tracker:pairing-requests-changed', []);
  push('tracker:select-tab', 'daten');
  push('tracker:select-tab', 'koppeln');
  push('tracker:status-changed', {});

  const seen = recorder();
  bridge.onWindowVisibility(seen.listen);
  bridge.onWindowVisibility(null);
  bridge.onWindowVisibility(seen.listen);
  assert.deepEqual(seen.heard, [[true], [true]]);
  const others = recorder();
  for (const set of [bridge.onPairingRequests, bridge.onSelectTab, bridge.onSelectTab, bridge.onStatus]) {
    set(others.listen);
  }
  assert.deepEqual(others.heard, [[[]], ['koppeln']]);

  bridge.onSelectTab(() => {
    throw new Error('page');
  });
  push('tracker:select-tab', 'heute');
  assert.equal(errors.length, 1);
  bridge.onSelectTab(others.listen);
  assert.equal(others.heard.length, 2);
});

test('a listener gets nothing but what its event promises', () => {
  const { bridge, push } = runBridge<TrackerApi>('trackerBridge', 'tracker');
  const { heard, listen } = recorder();
  bridge.onDemoDisplay(listen);
  push('tracker:demo-display-changed', { badge: true, bar: 'yes' });
  push('tracker:demo-display-changed', { badge: true, bar: false, more: 1 });
  bridge.onNotesChanged(listen);
  push('tracker:notes-changed', null);
  bridge.onDemoPaired(listen);
  push('tracker:demo-paired-changed', 1);
  assert.deepEqual(heard, [[{ badge: true, bar: false }], []]);
});

test('the pairing prompt hears once that it was brought to the front', () => {
  const { bridge, push } = runBridge<PairingApi>('pairingBridge', 'novletPairing');
  const { heard, listen } = recorder();
  push('pairing:revealed', { focused: true });
  push('pairing:revealed', { focused: false });
  bridge.onRevealed(listen);
  bridge.onRevealed(listen);
  push('pairing:revealed', { focused: 'true' });
  assert.deepEqual(heard, [[true], [false]]);
});

test('the note window reaches its own channels only', () => {
  const { bridge, sent } = runBridge<NoteApi>('noteBridge', 'novletNote');
  void bridge.resize(300);
  void bridge.end({ id: 'n1', at: 5 });
  assert.deepEqual(
    sent.map(({ channel, payload }) => [channel, payload]),
    [
      ['note:resize', { height: 300 }],
      ['note:end', { id: 'n1', at: 5 }],
    ],
  );
  const offered = ['getLocale', 'getContext', 'save', 'end', 'getDraft', 'keepDraft', 'close', 'resize', 'onOpened'];
  assert.deepEqual(Object.keys(bridge), offered);
});

test('a number that is none is refused, since it would arrive as null', async () => {
  const { bridge, sent } = runBridge<TrackerApi>('trackerBridge', 'tracker');
  await assert.rejects(bridge.updateNote('id', { endMs: Number.NaN }), /endMs is NaN/);
  await assert.rejects(bridge.pause(Number.POSITIVE_INFINITY), /is Infinity/);
  assert.deepEqual(sent, []);
});
