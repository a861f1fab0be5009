import type { ShellShortcuts } from '../contract.js';
import type { Bus, BusObject } from './bus.js';
import { askPortal, portalObject, portalToken } from './portal.js';

const PORTAL = portalObject('GlobalShortcuts');

/**
 * Shortcuts that the desktop grants over its portal, as sessions without X11 do. The user may change or refuse the keys
 * there, which is settled long after `register` has answered: a refusal only shows in the log.
 */
export class PortalShortcuts implements ShellShortcuts {
  readonly #registrations = new Map<string, AbortController>();

  private constructor(
    private readonly bus: Bus,
    private readonly programName: string,
    private readonly log: (message: string) => void,
  ) {}

  /** Null where the desktop has no such portal. */
  static async on(bus: Bus, programName: string, log: (message: string) => void): Promise<PortalShortcuts | null> {
    try {
      await bus.property(PORTAL, 'version');
      return new PortalShortcuts(bus, programName, log);
    } catch {
      return null;
    }
  }

  register(accelerator: string, run: () => void): boolean {
    const registration = new AbortController();
    this.#registrations.set(accelerator, registration);
    this.#bind(accelerator, run, registration.signal).catch((error: Error) => {
      this.log(`${accelerator} is not to be had: ${error.message}`);
    });
    return true;
  }

  unregister(accelerator: string): void {
    this.#registrations.get(accelerator)?.abort();
    this.#registrations.delete(accelerator);
  }

  /** Opens a session for the one shortcut, which lives until the signal. */
  async #bind(accelerator: string, run: () => void, end: AbortSignal): Promise<void> {
    const created = await askPortal(this.bus, PORTAL, 'CreateSession', '', [], { session_handle_token: portalToken() });
    const handle = created?.['session_handle'] as string | undefined;
    if (!handle) throw new Error('the desktop refused');
    const off = this.bus.onSignal(PORTAL, 'Activated', (session) => {
      if (session === handle) run();
    });
    const session: BusObject = { ...PORTAL, path: handle, interface: 'org.freedesktop.portal.Session' };
    const close = (): void => {
      off();
      this.bus.call(session, 'Close').catch(() => {});
    };
    if (end.aborted) return close();
    end.addEventListener('abort', close, { once: true });
    const shortcut = [accelerator, { description: this.programName, preferred_trigger: triggerOf(accelerator) }];
    const bound = await askPortal(this.bus, PORTAL, 'BindShortcuts', 'oa(sa{sv})s', [handle, [shortcut], ''], {});
    if (!bound) throw new Error('the user refused');
  }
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
