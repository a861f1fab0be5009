import dbus from 'dbus-native';
import type { Off, ShellShortcuts } from '../contract.js';
import type { Bus } from './bus.js';
import type { HeldKeys } from './heldKeys.js';
import { askPortal, portalObject, portalReturned } from './portal.js';

const PORTAL = portalObject('GlobalShortcuts');
/** A key that is held repeats after half a second, and then far more often. */
const LONGEST_REPEAT_MS = 600;

/** Its id, and what the desktop shows and proposes for it. */
type Shortcut = readonly [string, { readonly description: string; readonly preferred_trigger: string }];

interface Registration {
  readonly accelerator: string;
  readonly run: () => void;
  onLost: () => void;
  /** Settles when the user has answered. */
  readonly session: Promise<Session>;
  /** The user was asked, and has yet to answer. */
  isAsking: boolean;
}

interface Session {
  /** Null: the user was asked and said no. */
  readonly isGranted: boolean | null;
  close(): Promise<void>;
}

/** Shortcuts that the desktop grants over its portal, as sessions without X11 do. There is one at a time. */
export class PortalShortcuts implements ShellShortcuts {
  #current: Registration | null = null;
  /** Settles when the portal takes the next session: the one before has to be gone, as both have the same name. */
  #isFree: Promise<void>;
  /** Plasma files the keys under this name, which the user reads in its settings, so it hardly ever changes. */
  #sessionToken = 'orvane_novlet';

  /** `introduced`: settles when the portal may be called. */
  constructor(
    private readonly bus: Bus,
    private readonly programName: string,
    introduced: Promise<void>,
    private readonly heldKeys: HeldKeys,
    private readonly log: (message: string) => void,
  ) {
    this.#isFree = introduced;
    let isUp = false;
    bus.onOwner(PORTAL.service, (owner) => {
      if (isUp) this.#lose();
      isUp = owner !== null;
    });
  }

  async register(accelerator: string, run: () => void, onLost = (): void => {}): Promise<boolean> {
    const open = () => this.#open(registration);
    const registration: Registration = {
      accelerator,
      run,
      onLost,
      // The desktop's half of a portal that has ended still holds our session, and lets go of it in refusing the next.
      session: this.#isFree.then(open).catch(open),
      isAsking: false,
    };
    this.#current = registration;
    try {
      const { isGranted } = await registration.session;
      // The end of the portal is no reason to ask again.
      if (isGranted === null) registration.onLost = () => {};
      return isGranted ?? false;
    } catch (error) {
      if (this.#current === registration) this.log(`${accelerator} is not to be had: ${(error as Error).message}`);
      this.#release(registration);
      throw error;
    }
  }

  unregister(accelerator: string): void {
    if (this.#current?.accelerator === accelerator) this.#release(this.#current);
  }

  #release(registration: Registration): void {
    if (this.#current !== registration) return;
    this.#current = null;
    // One that never opened, or has ended by itself, is gone as well.
    const closed = registration.session.then(({ close }) => close()).catch(() => {});
    // GNOME keeps a question open, and its portal ends when the answer comes to one of two sessions with the same name.
    if (registration.isAsking) this.#sessionToken += '_';
    else this.#isFree = closed;
  }

  /** The portal has ended, and our session with it. */
  #lose(): void {
    const lost = this.#current;
    if (lost) this.#release(lost);
    this.#isFree = portalReturned(this.bus);
    lost?.onLost();
  }

  async #open(registration: Registration): Promise<Session> {
    const { accelerator, run } = registration;
    if (this.#current !== registration) throw new Error('it is no longer wanted');
    const shortcut: Shortcut = [
      accelerator,
      { description: this.programName, preferred_trigger: triggerOf(accelerator) },
    ];
    const created = await askPortal(this.bus, PORTAL, 'CreateSession', '', [], {
      session_handle_token: this.#sessionToken,
      // Plasma binds them here; there the call that is meant for it only opens the system's settings.
      shortcuts: new dbus.Variant('a(sa{sv})', [shortcut]),
    });
    const handle = created['session_handle'];
    if (typeof handle !== 'string') throw new Error('the desktop refused');
    const off = this.#onPress(handle, run);
    const close = (): Promise<void> => {
      off();
      const session = { ...PORTAL, path: handle, interface: 'org.freedesktop.portal.Session', wakes: false } as const;
      return this.bus.call(session, 'Close');
    };
    try {
      let isGranted = grantIn(created, accelerator) ?? (await this.#earlierGrant(handle, accelerator));
      if (isGranted === null && this.#current === registration) {
        registration.isAsking = true;
        const values = [handle, [shortcut], ''];
        isGranted = grantIn(await askPortal(this.bus, PORTAL, 'BindShortcuts', 'oa(sa{sv})s', values, {}), accelerator);
      }
      return { isGranted, close };
    } catch (error) {
      await close().catch(() => {});
      throw error;
    } finally {
      registration.isAsking = false;
    }
  }

  /** GNOME tells of held keys again and again, and of their end only where the letter is let go first. */
  #onPress(session: string, run: () => void): Off {
    let toldAt = Number.NEGATIVE_INFINITY;
    const offs = [
      this.bus.onSignal(PORTAL, 'Activated', (of) => {
        if (of !== session) return;
        const isRepeat = performance.now() - toldAt < LONGEST_REPEAT_MS;
        toldAt = performance.now();
        if (isRepeat) return;
        this.heldKeys.pressed();
        run();
      }),
      this.bus.onSignal(PORTAL, 'Deactivated', (of) => {
        if (of !== session) return;
        toldAt = Number.NEGATIVE_INFINITY;
        void this.heldKeys.letGo();
      }),
    ];
    return () => {
      for (const off of offs) off();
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
