import dbus from 'dbus-native';
import type { ShellShortcuts } from '../contract.js';
import type { Bus } from './bus.js';
import { askPortal, portalObject } from './portal.js';

const PORTAL = portalObject('GlobalShortcuts');
/** Plasma files the keys under this name, which the user reads in its settings, so it never changes. */
const SESSION_TOKEN = 'orvane_novlet';

/** Its id, and what the desktop shows and proposes for it. */
type Shortcut = readonly [string, { readonly description: string; readonly preferred_trigger: string }];

interface Session {
  readonly handle: string;
  /** Null where the desktop has yet to be asked. */
  readonly isGranted: boolean | null;
  close(): Promise<void>;
}

/** Shortcuts that the desktop grants over its portal, as sessions without X11 do. There is one at a time. */
export class PortalShortcuts implements ShellShortcuts {
  readonly #sessions = new Map<string, Promise<Session>>();
  /** Settles when the portal takes the next session: the one before has to be gone, as both have the same name. */
  #isFree: Promise<void>;

  /** `introduced`: settles when the portal may be called. */
  constructor(
    private readonly bus: Bus,
    private readonly programName: string,
    introduced: Promise<void>,
    private readonly log: (message: string) => void,
  ) {
    this.#isFree = introduced;
  }

  async register(accelerator: string, run: () => void): Promise<boolean> {
    const shortcut: Shortcut = [
      accelerator,
      { description: this.programName, preferred_trigger: triggerOf(accelerator) },
    ];
    const session = this.#isFree.then(() => this.#open(shortcut, run));
    this.#sessions.set(accelerator, session);
    const isWanted = () => this.#sessions.get(accelerator) === session;
    try {
      const { handle, isGranted } = await session;
      if (isGranted !== null || !isWanted()) return isGranted ?? false;
      const bound = await askPortal(this.bus, PORTAL, 'BindShortcuts', 'oa(sa{sv})s', [handle, [shortcut], ''], {});
      return grantIn(bound, accelerator) ?? false;
    } catch (error) {
      if (isWanted()) this.unregister(accelerator);
      this.log(`${accelerator} is not to be had: ${(error as Error).message}`);
      throw error;
    }
  }

  unregister(accelerator: string): void {
    const session = this.#sessions.get(accelerator);
    if (!session) return;
    this.#sessions.delete(accelerator);
    // One that never opened, or has ended by itself, is gone as well.
    this.#isFree = session.then(({ close }) => close()).catch(() => {});
  }

  async #open(shortcut: Shortcut, run: () => void): Promise<Session> {
    const created = await askPortal(this.bus, PORTAL, 'CreateSession', '', [], {
      session_handle_token: SESSION_TOKEN,
      // Plasma binds them here; there the call that is meant for it only opens the system's settings.
      shortcuts: new dbus.Variant('a(sa{sv})', [shortcut]),
    });
    const handle = created['session_handle'];
    if (typeof handle !== 'string') throw new Error('the desktop refused');
    const isGranted = grantIn(created, shortcut[0]) ?? (await this.#earlierGrant(handle, shortcut[0]));
    const off = this.bus.onSignal(PORTAL, 'Activated', (session) => {
      if (session === handle) run();
    });
    return {
      handle,
      isGranted,
      close: () => {
        off();
        const session = { ...PORTAL, path: handle, interface: 'org.freedesktop.portal.Session', wakes: false } as const;
        return this.bus.call(session, 'Close');
      },
    };
  }

  /** The answer to an earlier start, where it still counts. */
  async #earlierGrant(handle: string, accelerator: string): Promise<boolean | null> {
    // Newer desktops list the keys too, but want them bound again, and no longer ask for that.
    if ((await this.bus.property<number>(PORTAL, 'version')) >= 2) return null;
    return grantIn(await askPortal(this.bus, PORTAL, 'ListShortcuts', 'o', [handle], {}), accelerator);
  }
}

/** An answer lists the shortcuts that the desktop has taken on; those without keys lost them to another program. */
function grantIn(results: Readonly<Record<string, unknown>>, accelerator: string): boolean | null {
  const shortcuts = (results['shortcuts'] ?? []) as [id: string, { readonly trigger_description?: string }][];
  const ours = shortcuts.find(([id]) => id === accelerator);
  return ours ? ours[1].trigger_description !== '' : null;
}

/** The same keys in the portals' notation: CTRL+ALT+n. */
function triggerOf(accelerator: string): string {
  const names = accelerator.split('+');
  const key = names.pop() ?? '';
  const modifiers = names.map((name) => ({ Alt: 'ALT', Shift: 'SHIFT', Super: 'LOGO' })[name] ?? 'CTRL');
  return [...modifiers, SYMBOL_NAMES.get(key) ?? (key.length === 1 ? key.toLowerCase() : key)].join('+');
}

const SYMBOL_NAMES: ReadonlyMap<string, string> = new Map([
  ['Space', 'space'],
  ['Plus', 'plus'],
  ['Backspace', 'BackSpace'],
  ['PageUp', 'Page_Up'],
  ['PageDown', 'Page_Down'],
  [',', 'comma'],
  ['.', 'period'],
  ['-', 'minus'],
  ['=', 'equal'],
  [';', 'semicolon'],
  ["'", 'apostrophe'],
  ['/', 'slash'],
  ['\\', 'backslash'],
  ['[', 'bracketleft'],
  [']', 'bracketright'],
  ['`', 'grave'],
]);
