import assert from 'node:assert/strict';
import { EventEmitter, once } from 'node:events';
import { test } from 'node:test';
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

test('on Wayland the portal grants the shortcut and the desktop tells the idle time', async (t) => {
  const address = await privateBus(t);
  const events = new EventEmitter();
  const session = `${PORTAL_PATH}/session/1`;
  const shortcuts = {
    name: 'org.freedesktop.portal.GlobalShortcuts',
    methods: {
      CreateSession: ['a{sv}', 'o', [], []] as Method,
      BindShortcuts: ['oa(sa{sv})sa{sv}', 'o', [], []] as Method,
    },
    properties: { version: 'u' },
  };
  const answer = (message: { sender: string }, options: Options, results: Options) => {
    const request = requestOf(message, options);
    bus.sendSignal(request, 'org.freedesktop.portal.Request', 'Response', 'ua{sv}', [0, results]);
    return request;
  };
  const { bus } = await standIn(t, address, PORTAL, [
    [
      PORTAL_PATH,
      shortcuts,
      {
        version: 1,
        CreateSession: (options: Options, message: { sender: string }) =>
          answer(message, options, { session_handle: session }),
        BindShortcuts: (_: string, bound: unknown, _parent: string, options: Options, message: { sender: string }) => {
          setImmediate(() => events.emit('bound', bound));
          return answer(message, options, {});
        },
      },
    ],
    [
      session,
      { name: 'org.freedesktop.portal.Session', methods: { Close: ['', '', [], []] as Method } },
      { Close: () => void events.emit('closed') },
    ],
  ]);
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

  const { desktop, log } = await desktopOn(t, address, { WAYLAND_DISPLAY: 'wayland-0' });
  assert.equal(desktop.power.idleSeconds(), 400);
  assert.equal(desktop.power.idleState(300), 'idle');
  idle.bus.sendSignal(monitorPath, monitor.name, 'WatchFired', 'u', [2]);
  await idle.bus.getId();

  const isBound = once(events, 'bound');
  const pressed = new Promise<void>((resolve) => {
    assert.equal(desktop.shortcuts.register('CommandOrControl+Alt+N', resolve), true);
  });
  const [[[id, { preferred_trigger: trigger }]]] = (await isBound) as [[[string, Options]]];
  assert.equal(trigger, 'CTRL+ALT+n');
  assert.equal(desktop.power.idleState(300), 'active');
  bus.sendSignal(PORTAL_PATH, shortcuts.name, 'Activated', 'osta{sv}', [session, id, 0, {}]);
  await pressed;
  const closed = once(events, 'closed');
  desktop.shortcuts.unregister('CommandOrControl+Alt+N');
  await closed;
  assert.deepEqual(log, ['no X11 display: pointer, work areas and idle time are unknown']);
});
