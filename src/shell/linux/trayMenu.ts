import dbus from 'dbus-native';
import type { MenuItem, Off } from '../contract.js';
import type { Bus } from './bus.js';

export const MENU_PATH = '/MenuBar';
const ROOT_ID = 0;

const DESCRIPTOR = {
  name: 'com.canonical.dbusmenu',
  methods: {
    GetLayout: ['iias', 'u(ia{sv}av)', ['parent', 'depth', 'names'], ['revision', 'layout']],
    GetGroupProperties: ['aias', 'a(ia{sv})', ['ids', 'names'], ['properties']],
    GetProperty: ['is', 'v', ['id', 'name'], ['value']],
    Event: ['isvu', '', ['id', 'kind', 'data', 'timestamp'], []],
    EventGroup: ['a(isvu)', 'ai', ['events'], ['unknown']],
    AboutToShow: ['i', 'b', ['id'], ['needsUpdate']],
    AboutToShowGroup: ['ai', 'aiai', ['ids'], ['needUpdate', 'unknown']],
  } satisfies Record<string, [string, string, string[], string[]]>,
  signals: { LayoutUpdated: ['ui', 'revision', 'parent'] },
  properties: {
    Version: { type: 'u', access: 'read' as const },
    TextDirection: { type: 's', access: 'read' as const },
    Status: { type: 's', access: 'read' as const },
    IconThemePath: { type: 'as', access: 'read' as const },
  },
};

type Value = string | boolean | number | dbus.Variant;

interface Entry {
  readonly id: number;
  readonly properties: Readonly<Record<string, Value>>;
  readonly children: readonly Entry[];
  readonly click?: (() => void) | undefined;
}

/** The menu of the tray icon as an object on the bus, which the desktop reads and draws. */
export class TrayMenu {
  #entries = new Map<number, Entry>();
  /** A click may be on its way while its menu is replaced; it still means what the user saw. */
  #replaced: ReadonlyMap<number, Entry> = this.#entries;
  #shown = '';
  #firstId = ROOT_ID + 1;
  #revision = 0;

  constructor(
    private readonly bus: Bus,
    private readonly onOpen: () => void,
  ) {
    this.set([]);
  }

  serve(): Off {
    return this.bus.serve(MENU_PATH, DESCRIPTOR, {
      Version: 3,
      TextDirection: 'ltr',
      Status: 'normal',
      IconThemePath: [],
      GetLayout: (parent: number, depth: number, names: string[]) => [
        this.#revision,
        layoutOf(this.#entry(parent), depth, names),
      ],
      GetGroupProperties: (ids: number[], names: string[]) =>
        [...this.#entries.values()]
          .filter(({ id }) => ids.length === 0 || ids.includes(id))
          .map((entry) => [entry.id, chosen(entry, names)]),
      GetProperty: (id: number, name: string) => {
        const value = this.#entry(id).properties[name];
        if (value === undefined) throw new Error(`item ${id} has no ${name}`);
        return variantOf(value);
      },
      Event: (id: number, kind: string) => this.#hear(id, kind),
      EventGroup: (events: [number, string][]) => {
        for (const [id, kind] of events) this.#hear(id, kind);
        return [];
      },
      AboutToShow: () => {
        this.onOpen();
        return false;
      },
      AboutToShowGroup: () => {
        this.onOpen();
        return [[], []];
      },
    });
  }

  /** Replaces the menu. The desktop hears of it only when it looks different; what its items do is always the new. */
  set(items: readonly MenuItem[]): void {
    const shown = JSON.stringify(items);
    const changed = shown !== this.#shown;
    if (changed) {
      this.#shown = shown;
      this.#replaced = this.#entries;
      // Never a number again: a late click must not reach another item.
      this.#firstId += this.#entries.size;
    }
    let id = this.#firstId;
    const children = items.map((item) => entryOf(item, () => id++));
    const root: Entry = { id: ROOT_ID, properties: { 'children-display': 'submenu' }, children };
    this.#entries = new Map(withChildren(root).map((entry) => [entry.id, entry]));
    if (!changed) return;
    this.#revision += 1;
    this.bus.emit(MENU_PATH, DESCRIPTOR.name, 'LayoutUpdated', 'ui', [this.#revision, ROOT_ID]);
  }

  #entry(id: number): Entry {
    const entry = this.#entries.get(id);
    if (!entry) throw new Error(`no menu item ${id}`);
    return entry;
  }

  #hear(id: number, kind: string): void {
    const click = (this.#entries.get(id) ?? this.#replaced.get(id))?.click;
    // Later, because the desktop waits for the answer to this very call.
    if (kind === 'clicked' && click) setImmediate(click);
  }
}

function entryOf(item: MenuItem, nextId: () => number): Entry {
  const id = nextId();
  if (item.type === 'separator') return { id, properties: { type: 'separator' }, children: [] };
  // A single underscore marks the letter that a key press selects.
  const label = item.label.replaceAll('_', '__');
  if (item.type === 'submenu') {
    const children = item.items.map((child) => entryOf(child, nextId));
    return { id, properties: { label, 'children-display': 'submenu' }, children };
  }
  const { enabled = true, checked, shownAccelerator, click } = item;
  return {
    id,
    properties: {
      label,
      enabled,
      ...(checked !== undefined && { 'toggle-type': 'checkmark', 'toggle-state': Number(checked) }),
      ...(shownAccelerator && { shortcut: new dbus.Variant('aas', [shortcutKeys(shownAccelerator)]) }),
    },
    children: [],
    click: enabled ? click : undefined,
  };
}

function withChildren(entry: Entry): Entry[] {
  return [entry, ...entry.children.flatMap(withChildren)];
}

/** An item with as many levels below it as asked for; -1 means all. */
function layoutOf(entry: Entry, depth: number, names: readonly string[]): unknown[] {
  const children = depth === 0 ? [] : entry.children.map((child) => layoutOf(child, depth - 1, names));
  return [entry.id, chosen(entry, names), children.map((child) => new dbus.Variant('(ia{sv}av)', child))];
}

function chosen({ properties }: Entry, names: readonly string[]): Entry['properties'] {
  if (names.length === 0) return properties;
  return Object.fromEntries(Object.entries(properties).filter(([name]) => names.includes(name)));
}

function variantOf(value: Value): dbus.Variant {
  if (value instanceof dbus.Variant) return value;
  if (typeof value === 'string') return new dbus.Variant('s', value);
  return new dbus.Variant(typeof value === 'boolean' ? 'b' : 'i', value);
}

function shortcutKeys(accelerator: string): string[] {
  return accelerator.split('+').map((key) => (key === 'CommandOrControl' || key === 'Command' ? 'Control' : key));
}
