import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import dbus from 'dbus-native';
import { desktopOn, type Method, privateBus, standIn } from './privateBus.js';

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
}

/** A portal for shortcuts; `calls` are the methods in the order in which they came. */
async function shortcutPortal(
  t: TestContext,
  address: string,
  { created = [0], listed = [0], bound = [0], version = 1, isUp = Promise.resolve() }: ShortcutPortal,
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
  ) => {
    calls.push(member);
    const request = requestOf(message, options);
    const listed = (shortcuts as [string][]).map(([id]) => [id, { trigger_description: keys }]);
    const results = {
      session_handle: session,
      shortcuts: new dbus.Variant('a(sa{sv})', keys === undefined ? [] : listed),
    };
    bus.sendSignal(request, 'org.freedesktop.portal.Request', 'Response', 'ua{sv}', [code, results]);
    return request;
  };
  const methods: Record<string, Method> = {
    CreateSession: ['a{sv}', 'o', [], []],
    ListShortcuts: ['oa{sv}', 'o', [], []],
    BindShortcuts: ['oa(sa{sv})sa{sv}', 'o', [], []],
  };
  const portal = {
    version,
    CreateSession: (options: Options, message: { sender: string }) =>
      answer(`CreateSession ${options['session_handle_token']}`, message, options, options['shortcuts'], created),
    ListShortcuts: (_: string, options: Options, message: { sender: string }) =>
      answer('ListShortcuts', message, options, [[KEYS]], listed),
    BindShortcuts: (_: string, shortcuts: unknown, _parent: string, options: Options, message: { sender: string }) =>
      answer('BindShortcuts', message, options, shortcuts, bound),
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
  const { bus } = await standIn(t, address, PORTAL, [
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
  const press = (keys: string) => bus.sendSignal(PORTAL_PATH, name, 'Activated', 'osta{sv}', [session, keys, 0, {}]);
  return { calls, press };
}

const NO_AUTO_START = 2;
const KEYS = 'CommandOrControl+Alt+N';
const INTRODUCED = 'Register example.orvane.novlet';
const CREATED = 'CreateSession orvane_novlet';

test('the desktop has granted the keys that it lists, whatever its code says', async (t) => {
  const granted: Answer = [0, 'Ctrl+Alt+N'];
  const cases: readonly [string, portal: ShortcutPortal, isGranted: boolean, calls: readonly string[]][] = [
    ['asks the user first', { bound: [2, 'Ctrl+Alt+N'] }, true, [CREATED, 'ListShortcuts', 'BindShortcuts']],
    ['binds them with the session', { created: granted }, true, [CREATED]],
    ['has given them to another program', { created: [0, ''] }, false, [CREATED]],
    ['refuses', {}, false, [CREATED, 'ListShortcuts', 'BindShortcuts']],
    ['granted them to an earlier start', { listed: granted }, true, [CREATED, 'ListShortcuts']],
    ['took them away since', { listed: [0, ''] }, false, [CREATED, 'ListShortcuts']],
    ['wants them bound again', { version: 2, listed: granted, bound: granted }, true, [CREATED, 'BindShortcuts']],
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

test('other keys are asked for when the session of the old ones is closed', async (t) => {
  const address = await privateBus(t);
  const { calls } = await shortcutPortal(t, address, { created: [0, 'Ctrl+Alt+N'] });
  const { desktop } = await desktopOn(t, address, { WAYLAND_DISPLAY: 'wayland-0' });
  await desktop.shortcuts.register(KEYS, () => {});
  desktop.shortcuts.unregister(KEYS);
  assert.equal(await desktop.shortcuts.register('Alt+M', () => {}), true);
  assert.deepEqual(calls, [INTRODUCED, CREATED, 'Close', CREATED]);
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
  const { press } = await shortcutPortal(t, address, { bound: [0, 'Ctrl+Alt+N'], isUp });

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
  press(KEYS);
  await pressed.promise;
  assert.deepEqual(log, ['no X11 display: pointer, work areas and idle time are unknown']);
});
