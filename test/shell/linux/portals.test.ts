import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import dbus from 'dbus-native';
import { ShortcutRegistration } from '../../../src/core/notes/shortcutRegistration.js';
import { X11_EVENT_MASK } from '../../../src/shell/linux/x11Display.js';
import { tempFolder } from '../../support/tempFolder.js';
import { until } from '../../support/until.js';
import { desktopOn, type Method, privateBus, standIn } from './privateBus.js';
import { connect, virtualDisplay } from './virtualDisplay.js';

const PORTAL = 'org.freedesktop.portal.Desktop';
const PORTAL_PATH = '/org/freedesktop/portal/desktop';

type Options = Readonly<Record<string, unknown>>;

/** Path of the request that the caller listens at, made from its name on the bus and its token. */
function requestOf(message: { sender: string }, options: Options): string {
  return `${PORTAL_PATH}/request/${message.sender.slice(1).replaceAll('.', '_')}/${options['handle_token']}`;
}

test('chosen folders come from the file dialog of the portal', async (t) => {
  const address = await privateBus(t);
  const chooser = {
    name: 'org.freedesktop.portal.FileChooser',
    methods: { OpenFile: ['ssa{sv}', 'o', [], []] as Method },
  };
  const answers = [
    [0, { uris: new dbus.Variant('as', ['file:///home/me/my%20work', 'file:///srv']) }],
    [1, {}],
  ];
  const { bus } = await standIn(t, address, PORTAL, [
    [
      PORTAL_PATH,
      chooser,
      {
        OpenFile: (_parent: string, title: string, options: Options, message: { sender: string }) => {
          assert.deepEqual([title, options['directory'], options['multiple']], ['Select folders', true, true]);
          const request = requestOf(message, options);
          // Before the reply, as a fast desktop may do.
          bus.sendSignal(request, 'org.freedesktop.portal.Request', 'Response', 'ua{sv}', answers.shift());
          return request;
        },
      },
    ],
  ]);
  const { desktop } = await desktopOn(t, address);
  assert.deepEqual(await desktop.dialogs.pickFolders('Select folders', null), ['/home/me/my work', '/srv']);
  assert.deepEqual(await desktop.dialogs.pickFolders('Select folders', null), []);
});

/** Lists the shortcut with the keys that it got, if any. */
type Answer = readonly [code: number, keys?: string];

interface ShortcutPortal {
  readonly created?: Answer;
  readonly listed?: Answer;
  readonly bound?: Answer;
  readonly version?: number;
  readonly isUp?: Promise<void>;
  /** When the user answers what the desktop asks. */
  readonly isAnswered?: Promise<void>;
  /** The first session is refused, as the desktop's half still has one: the answer names none, or one that is closed. */
  readonly refusal?: 'none' | 'closed';
}

/** A portal for shortcuts; `calls` are the methods in the order in which they came. */
async function shortcutPortal(
  t: TestContext,
  address: string,
  { created = [0], listed = [0], bound = [0], version = 1, isUp, isAnswered, refusal }: ShortcutPortal,
) {
  const session = `${PORTAL_PATH}/session/1`;
  const calls: string[] = [];
  const name = 'org.freedesktop.portal.GlobalShortcuts';
  const answer = (
    member: string,
    message: { sender: string },
    options: Options,
    shortcuts: unknown,
    [code, keys]: Answer,
    isReady?: Promise<void>,
  ) => {
    calls.push(member);
    const request = requestOf(message, options);
    const listed = (shortcuts as [string][]).map(([id]) => [id, { trigger_description: keys }]);
    const results = {
      ...(!(isRefused() && refusal === 'none') && { session_handle: session }),
      shortcuts: new dbus.Variant('a(sa{sv})', keys === undefined ? [] : listed),
    };
    const send = () => bus.sendSignal(request, 'org.freedesktop.portal.Request', 'Response', 'ua{sv}', [code, results]);
    if (isReady) void isReady.then(send);
    else send();
    return request;
  };
  const isRefused = () =>
    refusal !== undefined && calls.filter((call) => call.startsWith('CreateSession')).length === 1;
  const methods: Record<string, Method> = {
    CreateSession: ['a{sv}', 'o', [], []],
    ListShortcuts: ['oa{sv}', 'o', [], []],
    BindShortcuts: ['oa(sa{sv})sa{sv}', 'o', [], []],
  };
  const portal = {
    version,
    CreateSession: (options: Options, message: { sender: string }) =>
      answer(`CreateSession ${options['session_handle_token']}`, message, options, options['shortcuts'], created),
    ListShortcuts: (_: string, options: Options, message: { sender: string }) => {
      if (isRefused()) throw new Error('Invalid session');
      return answer('ListShortcuts', message, options, [[KEYS]], listed);
    },
    BindShortcuts: (_: string, shortcuts: unknown, _parent: string, options: Options, message: { sender: string }) =>
      answer('BindShortcuts', message, options, shortcuts, bound, isAnswered),
  };
  const registry = {
    name: 'org.freedesktop.host.portal.Registry',
    methods: { Register: ['sa{sv}', '', [], []] as Method },
  };
  const Register = async (id: string): Promise<void> => {
    calls.push(`Register ${id}`);
    await isUp;
  };
  const closing = { name: 'org.freedesktop.portal.Session', methods: { Close: ['', '', [], []] as Method } };
  const { bus, end } = await standIn(t, address, PORTAL, [
    [PORTAL_PATH, { name, methods, properties: { version: 'u' } }, portal],
    [PORTAL_PATH, registry, { Register }],
    [
      session,
      closing,
      {
        Close: ({ flags }: { flags: number }) => void calls.push(flags === NO_AUTO_START ? 'Close' : 'Close or start'),
      },
    ],
  ]);
  const press = async (...members: string[]) => {
    for (const member of members) bus.sendSignal(PORTAL_PATH, name, member, 'osta{sv}', [session, KEYS, 0, {}]);
    await bus.getId();
  };
  return { calls, press, end };
}

const NO_AUTO_START = 2;
const KEYS = 'CommandOrControl+Alt+N';
const INTRODUCED = 'Register example.orvane.novlet';
const CREATED = 'CreateSession orvane_novlet';
const GRANTED: Answer = [0, 'Ctrl+Alt+N'];

test('the desktop has granted the keys that it lists, whatever its code says', async (t) => {
  const cases: readonly [string, portal: ShortcutPortal, isGranted: boolean, calls: readonly string[]][] = [
    ['asks the user first', { bound: [2, 'Ctrl+Alt+N'] }, true, [CREATED, 'ListShortcuts', 'BindShortcuts']],
    ['binds them with the session', { created: GRANTED }, true, [CREATED]],
    ['has given them to another program', { created: [0, ''] }, false, [CREATED]],
    ['refuses', {}, false, [CREATED, 'ListShortcuts', 'BindShortcuts']],
    ['granted them to an earlier start', { listed: GRANTED }, true, [CREATED, 'ListShortcuts']],
    ['took them away since', { listed: [0, ''] }, false, [CREATED, 'ListShortcuts']],
    ['wants them bound again', { version: 2, listed: GRANTED, bound: GRANTED }, true, [CREATED, 'BindShortcuts']],
  ];
  for (const [name, behaviour, isGranted, calls] of cases) {
    await t.test(name, async (t) => {
      const address = await privateBus(t);
      const portal = await shortcutPortal(t, address, behaviour);
      const { desktop } = await desktopOn(t, address, { WAYLAND_DISPLAY: 'wayland-0' });
      assert.equal(await desktop.shortcuts.register(KEYS, () => {}), isGranted);
      assert.deepEqual(portal.calls, [INTRODUCED, ...calls]);
    });
  }
});

test('keys count once while they are held, and let go, the window that they opened hears of every key', async (t) => {
  const address = await privateBus(t);
  const { press } = await shortcutPortal(t, address, { created: GRANTED });
  await virtualDisplay(t);
  const display = await connect(t);
  const { DISPLAY = '' } = process.env;
  const { desktop } = await desktopOn(t, address, { WAYLAND_DISPLAY: 'wayland-0', DISPLAY });
  const window = await display.createHiddenWindow();
  const focusMoves: string[] = [];
  display.onEvent(({ name }) => focusMoves.push(name));
  await display.request('ChangeWindowAttributes', window, { eventMask: X11_EVENT_MASK['FocusChange'] });
  await display.request('MapWindow', window);
  const run = t.mock.fn(() => void display.request('SetInputFocus', window, 1));
  await desktop.shortcuts.register(KEYS, run);

  await press('Activated', 'Activated');
  await until(() => focusMoves.length === 1);
  await press('Deactivated');
  await until(() => focusMoves.length === 3);
  assert.deepEqual(focusMoves, ['FocusIn', 'FocusOut', 'FocusIn']);
  assert.equal(run.mock.callCount(), 1);
  await press('Activated', 'Deactivated');
  await until(() => run.mock.callCount() === 2);
});

test('other keys are asked for when the session of the old ones is closed', async (t) => {
  const address = await privateBus(t);
  const { calls } = await shortcutPortal(t, address, { created: GRANTED });
  const { desktop } = await desktopOn(t, address, { WAYLAND_DISPLAY: 'wayland-0' });
  await desktop.shortcuts.register(KEYS, () => {});
  desktop.shortcuts.unregister(KEYS);
  assert.equal(await desktop.shortcuts.register('Alt+M', () => {}), true);
  assert.deepEqual(calls, [INTRODUCED, CREATED, 'Close', CREATED]);
});

test('a desktop without such a portal grants no keys, and that is told once', async (t) => {
  const { desktop, log } = await desktopOn(t, await privateBus(t), { WAYLAND_DISPLAY: 'wayland-0' });
  await assert.rejects(async () => desktop.shortcuts.register(KEYS, () => {}));
  assert.equal(log.filter((line) => line.startsWith(KEYS)).length, 1);
});

/** The keys for a note on this desktop, as the program registers them. */
async function noteKeys(t: TestContext, address: string) {
  const { desktop } = await desktopOn(t, address, { WAYLAND_DISPLAY: 'wayland-0' });
  const pressed = Promise.withResolvers<void>();
  const register = t.mock.fn(desktop.shortcuts.register);
  const registration = new ShortcutRegistration({ ...desktop.shortcuts, register, onTrigger: pressed.resolve });
  const become = (state: string) => until(() => registration.status.state === state);
  return { registration, register, become, pressed: pressed.promise };
}

test('granted keys come back with the portal, without a question', async (t) => {
  const cases: readonly [NonNullable<ShortcutPortal['refusal']>, calls: readonly string[]][] = [
    ['none', [CREATED]],
    ['closed', [CREATED, 'Close']],
  ];
  for (const [refusal, refused] of cases) {
    await t.test(`the first new session is refused: ${refusal}`, async (t) => {
      const address = await privateBus(t);
      const { end } = await shortcutPortal(t, address, { created: GRANTED });
      const { registration, become, pressed } = await noteKeys(t, address);
      registration.apply(KEYS);
      await become('registered');
      await end();
      await become('ungranted');
      const { calls, press } = await shortcutPortal(t, address, { listed: GRANTED, refusal });
      await become('registered');
      assert.deepEqual(calls, [INTRODUCED, ...refused, CREATED, 'ListShortcuts']);
      await press('Activated', 'Deactivated');
      await pressed;
    });
  }
});

test('a portal that returns asks for the keys of now, and never again after a no', async (t) => {
  const address = await privateBus(t);
  const refusing = await shortcutPortal(t, address, {});
  const { registration, register, become } = await noteKeys(t, address);
  registration.apply(KEYS);
  assert.equal(await register.mock.calls[0]?.result, false);
  await refusing.end();

  const idle = await shortcutPortal(t, address, {});
  await until(() => idle.calls.length > 0);
  await idle.end();
  assert.deepEqual(idle.calls, [INTRODUCED]);

  registration.apply('Alt+K');
  registration.apply('Alt+M');
  const granting = await shortcutPortal(t, address, { bound: GRANTED });
  await become('registered');
  assert.deepEqual(granting.calls, [INTRODUCED, CREATED, 'ListShortcuts', 'BindShortcuts']);
});

test('a question that is still open keeps its session, and other keys get one of another name', async (t) => {
  const address = await privateBus(t);
  const { promise: isAnswered, resolve: answer } = Promise.withResolvers<void>();
  const { calls } = await shortcutPortal(t, address, { bound: GRANTED, isAnswered });
  const { registration, become } = await noteKeys(t, address);
  registration.apply(KEYS);
  await until(() => calls.includes('BindShortcuts'));
  registration.apply('Alt+M');
  const asking = ['ListShortcuts', 'BindShortcuts'];
  await until(() => calls.length === 7);
  assert.deepEqual(calls, [INTRODUCED, CREATED, ...asking, `${CREATED}_`, ...asking]);
  answer();
  await become('registered');
  await until(() => calls.includes('Close'));
});

test('a portal that has ended is left alone for half a minute, then started', async (t) => {
  const started = path.join(tempFolder(t), 'started');
  const address = await privateBus(t, { [PORTAL]: `/usr/bin/touch ${started}` });
  const { end } = await shortcutPortal(t, address, { created: GRANTED });
  const { desktop } = await desktopOn(t, address, { WAYLAND_DISPLAY: 'wayland-0' });
  const lost = Promise.withResolvers<void>();
  await desktop.shortcuts.register(KEYS, () => {}, lost.resolve);

  t.mock.timers.enable({ apis: ['setTimeout'] });
  await end();
  await lost.promise;
  t.mock.timers.tick(29_999);
  const { bus } = await standIn(t, address, 'example.other', []);
  await bus.getId();
  assert.ok(!existsSync(started));
  t.mock.timers.tick(1);
  t.mock.timers.reset();
  await until(() => existsSync(started));
});

test('on Wayland a late portal keeps neither the idle time nor its keys from coming', async (t) => {
  const address = await privateBus(t);
  const monitor = {
    name: 'org.gnome.Mutter.IdleMonitor',
    methods: {
      GetIdletime: ['', 't', [], []] as Method,
      AddIdleWatch: ['t', 'u', [], []] as Method,
      AddUserActiveWatch: ['', 'u', [], []] as Method,
    },
  };
  const monitorPath = '/org/gnome/Mutter/IdleMonitor/Core';
  const idle = await standIn(t, address, monitor.name, [
    [monitorPath, monitor, { GetIdletime: () => 400_000, AddIdleWatch: () => 1, AddUserActiveWatch: () => 2 }],
  ]);
  const { promise: isUp, resolve: bringUp } = Promise.withResolvers<void>();
  const { press } = await shortcutPortal(t, address, { bound: GRANTED, isUp });

  const { desktop, log } = await desktopOn(t, address, { WAYLAND_DISPLAY: 'wayland-0' });
  assert.equal(desktop.power.idleSeconds(), 400);
  assert.equal(desktop.power.idleState(300), 'idle');
  idle.bus.sendSignal(monitorPath, monitor.name, 'WatchFired', 'u', [2]);
  await idle.bus.getId();

  const pressed = Promise.withResolvers<void>();
  const granted = desktop.shortcuts.register(KEYS, pressed.resolve);
  bringUp();
  assert.equal(await granted, true);
  assert.equal(desktop.power.idleState(300), 'active');
  await press('Activated', 'Deactivated');
  await pressed.promise;
  assert.deepEqual(log, ['no X11 display: pointer, work areas and idle time are unknown']);
});
