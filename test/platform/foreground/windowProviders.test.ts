import assert from 'node:assert/strict';
import { test } from 'node:test';
import { runInNewContext } from 'node:vm';
import type { ActiveWindowInfo } from '../../../src/core/providers/ports.js';
import { ActiveWindowQueryProvider } from '../../../src/platform/foreground/activeWindowQueryProvider.js';
import { DarwinWindowProvider } from '../../../src/platform/foreground/darwinWindowProvider.js';
import { MAC_WINDOW_SCRIPT } from '../../../src/platform/foreground/macWindowQuery.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import { toolFolder } from '../../support/standIn.js';

const MISSING = 'macOS: no window titles, the “Screen Recording” permission is missing';

function win(title: string): ActiveWindowInfo {
  return { processId: 7, processName: 'Safari', path: '/Applications/Safari.app', title };
}

test('a Wayland session is never asked', async () => {
  for (const session of ['wayland', 'Wayland']) {
    const env = { XDG_SESSION_TYPE: session };
    const provider = new ActiveWindowQueryProvider({ loadQuery: () => assert.fail('loaded'), env });
    assert.equal(await provider.getActiveWindow(), null);
    assert.deepEqual(provider.status(), {
      status: 'unsupported',
      detail: 'Wayland does not report the active window',
    });
  }
});

test('after a refusal macOS is asked without titles, until one proves the permission', async () => {
  setLanguage('en');
  const answers: (ActiveWindowInfo | null | Error)[] = [];
  const checks: (boolean | undefined)[] = [];
  const provider = new ActiveWindowQueryProvider({
    env: {},
    platform: 'darwin',
    loadQuery: async () => async (options) => {
      checks.push(options?.screenRecordingPermission);
      const answer = answers.shift() ?? null;
      if (answer instanceof Error) throw answer;
      return answer;
    },
  });
  const refusal = new Error('osascript: this Requires the Screen Recording permission');
  const steps = [
    [[refusal, new Error('helper died')], `${MISSING}; Error: helper died`, null],
    [[win('')], `${MISSING}; Error: helper died`, win('')],
    [[null], `${MISSING}; Error: helper died`, null],
    [[win('Start')], 'darwin: Safari', win('Start')],
    [[refusal], `${refusal}`, null],
  ] as const;
  for (const [given, detail, expected] of steps) {
    answers.push(...given);
    assert.deepEqual(await provider.getActiveWindow(), expected);
    assert.equal(provider.status().detail, detail);
  }
  assert.deepEqual(checks, [true, false, false, false, false, false]);
});

test('the macOS helper is asked for its permission until it has answered once', async (t) => {
  setLanguage('en');
  const tools = toolFolder(t);
  const owner = { processId: 7, name: 5, path: '/Applications/Safari.app', bundleId: 'com.apple.Safari' };
  const answers = [
    ['secret title', /unreadable answer "secret title"$/, 'window-helper: unreadable answer'],
    ['{"screenRecordingPermission":true}', /unexpected answer/, 'window-helper: unexpected answer'],
    ['{"screenRecordingPermission":1,"window":null}', /unexpected answer/, 'window-helper: unexpected answer'],
    [
      JSON.stringify({ screenRecordingPermission: false, window: { title: '', owner } }),
      { processId: 7, processName: '', path: owner.path, title: '', bundleId: owner.bundleId },
      MISSING,
    ],
    ['{"screenRecordingPermission":true,"window":null}', null, MISSING],
    [
      '{"screenRecordingPermission":true,"window":{"title":"Plan","owner":null}}',
      { processId: null, processName: '', path: '', title: 'Plan' },
      'darwin (window-helper): ',
    ],
  ] as const;
  const provider = new DarwinWindowProvider(tools.answer('window-helper', ''));
  for (const [text, expected, detail] of answers) {
    tools.answer('window-helper', text);
    if (expected instanceof RegExp) await assert.rejects(provider.getActiveWindow(), { message: expected });
    else assert.deepEqual(await provider.getActiveWindow(), expected);
    assert.equal(provider.status().detail, detail);
  }
  const asking = '--request-permission';
  assert.deepEqual(tools.calls('window-helper'), [asking, asking, asking, asking, '', '']);
});

test('the macOS script binds its check of the permission, and reads the window where it cannot', () => {
  const read = (check: () => boolean) => {
    const app = { isNil: () => false, processIdentifier: 7, executableURL: { isNil: () => true } };
    const $ = {
      NSWorkspace: { sharedWorkspace: { frontmostApplication: app } },
      CGWindowListCopyWindowInfo: () => [{ kCGWindowOwnerPID: 7, kCGWindowLayer: 0, kCGWindowName: 'Plan' }],
    };
    const same = (value: unknown) => value;
    const bindFunction = (name: string) => Object.assign($, { [name]: check });
    const ObjC = { import: same, unwrap: same, deepUnwrap: same, castRefToObject: same, bindFunction };
    return JSON.parse(runInNewContext(`${MAC_WINDOW_SCRIPT}; run(['check-permission'])`, { $, ObjC })).window.title;
  };
  for (const check of [() => true, () => assert.fail('no such function')]) assert.equal(read(check), 'Plan');
  assert.throws(() => read(() => false), /requires the screen recording permission/);
});
