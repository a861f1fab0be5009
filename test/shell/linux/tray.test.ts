import assert from 'node:assert/strict';
import { EventEmitter, once } from 'node:events';
import { type TestContext, test } from 'node:test';
import { encodePng } from '../../../src/main/icons/png.js';
import { Bus } from '../../../src/shell/linux/bus.js';
import { LinuxTray } from '../../../src/shell/linux/tray.js';
import { privateBus, type StandIn, setEnvironment, standIn } from './privateBus.js';

const ITEM = 'org.kde.StatusNotifierItem';
const MENU = 'com.canonical.dbusmenu';
const RED_PIXEL = encodePng({ width: 1, height: 1, data: new Uint8Array([255, 0, 0, 128]) });

/** The part of a desktop that shows tray icons. */
class Host extends EventEmitter {
  #service: StandIn | null = null;

  constructor(
    private readonly t: TestContext,
    private readonly address: string,
  ) {
    super();
  }

  /** Starts; answers the name of the icon that announced itself. */
  async start(): Promise<string> {
    const announced = once(this, 'item');
    const watcher = {
      name: 'org.kde.StatusNotifierWatcher',
      methods: { RegisterStatusNotifierItem: ['s', '', ['service'], []] as [string, string, string[], string[]] },
    };
    const implementation = { RegisterStatusNotifierItem: (name: string) => void this.emit('item', name) };
    const objects = [['/StatusNotifierWatcher', watcher, implementation]] as const;
    this.#service = await standIn(this.t, this.address, watcher.name, objects);
    return (await announced)[0];
  }

  async end(): Promise<void> {
    await this.#service?.end();
  }

  call<T>(destination: string, path: string, name: string, member: string, signature: string, ...body: unknown[]) {
    assert.ok(this.#service);
    return this.#service.bus.invoke<T>({ destination, path, interface: name, member, signature, body });
  }
}

async function fixture(t: TestContext) {
  const address = await privateBus(t);
  const bus = await Bus.connect(address);
  assert.ok(bus);
  t.after(() => bus.close());
  const log: string[] = [];
  const tray = new LinuxTray(
    () => 'orvane-novlet',
    () => {},
    (message) => log.push(message),
  );
  tray.follow(bus);
  return { address, bus, tray, log, host: new Host(t, address) };
}

test('a desktop that starts late or again gets the icon, its tooltip and its double click', async (t) => {
  const { tray, bus, host, log } = await fixture(t);
  const opened = new EventEmitter();
  const icon = tray.create({ png: [{ scale: 1, bytes: RED_PIXEL }] }, () => opened.emit('open'));
  icon.setTooltip('Orvane Novlet – Recording');

  const name = await host.start();
  assert.equal(name, bus.uniqueName, 'GNOME may miss the menu of an icon with a name of its own');
  await host.end();
  assert.equal(await host.start(), name);

  const item = await host.call<Record<string, unknown>>(
    name,
    '/StatusNotifierItem',
    'org.freedesktop.DBus.Properties',
    'GetAll',
    's',
    ITEM,
  );
  assert.deepEqual(item['IconPixmap'], [[1, 1, Buffer.from([128, 255, 0, 0])]]);
  assert.deepEqual(item['ToolTip'], ['', [], 'Orvane Novlet – Recording', '']);
  const open = once(opened, 'open');
  await host.call(name, '/StatusNotifierItem', ITEM, 'Activate', 'ii', 10, 10);
  await open;
  assert.ok(log.length <= 1);
});

test('a tray is missed on a desktop without one, not where there is no desktop', async (t) => {
  const { tray, host } = await fixture(t);
  setEnvironment(t, { DISPLAY: undefined, WAYLAND_DISPLAY: undefined });
  assert.equal(await tray.isMissing(), null);
  process.env['DISPLAY'] = ':99';
  assert.equal(await tray.isMissing(), true);
  tray.create({ png: [] }, () => {});
  await host.start();
  assert.equal(await tray.isMissing(), false);
});

test('the menu shows its items and a click reaches the newest of them', async (t) => {
  const { tray, host } = await fixture(t);
  const icon = tray.create({ png: [] }, () => {});
  const clicked = new EventEmitter();
  const menu = (state: string, clickable: string) => [
    { label: state, enabled: false, click: () => clicked.emit('click', 'disabled') },
    { type: 'separator' as const },
    { type: 'submenu' as const, label: 'Pause', items: [{ label: '15 min', checked: true }] },
    { label: 'New_note', shownAccelerator: 'CommandOrControl+Alt+N', click: () => clicked.emit('click', clickable) },
  ];
  icon.setMenu(menu('Recording', 'first'));
  const name = await host.start();
  const onMenu = <T>(member: string, signature: string, ...body: unknown[]) =>
    host.call<T>(name, '/MenuBar', MENU, member, signature, ...body);
  type Node = [id: number, properties: Record<string, unknown>, children: Node[]];
  const layout = async () => (await onMenu<[number, Node]>('GetLayout', 'iias', 0, -1, []))[1][2];

  const [state, separator, pause, note] = await layout();
  assert.ok(state && separator && pause && note);
  assert.deepEqual(state[1], { label: 'Recording', enabled: false });
  assert.deepEqual(separator[1], { type: 'separator' });
  assert.deepEqual(pause[2][0]?.[1], { label: '15 min', enabled: true, 'toggle-type': 'checkmark', 'toggle-state': 1 });
  assert.deepEqual(note[1], { label: 'New__note', enabled: true, shortcut: [['Control', 'Alt', 'N']] });

  const click = async (id: number) => {
    const heard = once(clicked, 'click');
    await onMenu('Event', 'isvu', id, 'clicked', ['s', ''], 0);
    return (await heard)[0];
  };
  icon.setMenu(menu('Recording', 'second'));
  assert.deepEqual((await layout())[3], note, 'a menu that looks the same keeps its items');
  assert.equal(await click(note[0]), 'second');
  icon.setMenu(menu('Paused', 'third'));
  const [, , , newNote] = await layout();
  assert.ok(newNote);
  await onMenu('Event', 'isvu', state[0], 'clicked', ['s', ''], 0);
  assert.equal(await click(note[0]), 'second', 'a click made before the change');
  assert.equal(await click(newNote[0]), 'third');
});
