import type { MenuItem } from '../contract.js';

/** An item of a menu as plain data, for another thread or program to draw. Null is a separator. */
export type MenuEntry = {
  /** What a choice of it is reported as; never 0. */
  readonly id: number;
  readonly label: string;
  readonly enabled: boolean;
  readonly checked: boolean;
  /** Shown beside the label, or empty. */
  readonly accelerator: string;
  /** Present: a submenu. */
  readonly entries?: readonly MenuEntry[];
} | null;

/** Windows reports a choice in 16 bits. */
const LAST_ID = 0xffff;

/** A menu that stays open is replaced every few seconds behind the user's back; this many choices outlive that. */
const KEPT_CLICKS = 2_000;

/** Numbers the items of one menu after another, and knows what a number means. */
export class MenuEntries {
  readonly #clicks = new Map<number, () => void>();
  #lastId = 0;

  /** `spell` turns an accelerator into what the other side needs to show it. */
  constructor(private readonly spell: (accelerator: string) => string) {}

  number(items: readonly MenuItem[]): MenuEntry[] {
    return items.map((item) => {
      if (item.type === 'separator') return null;
      this.#lastId = (this.#lastId % LAST_ID) + 1;
      const entry = { id: this.#lastId, label: item.label, enabled: true, checked: false, accelerator: '' };
      if (item.type === 'submenu') return { ...entry, entries: this.number(item.items) };
      const { enabled = true, checked = false, shownAccelerator = '', click } = item;
      if (click) this.#keep(entry.id, click);
      return { ...entry, enabled, checked, accelerator: shownAccelerator && this.spell(shownAccelerator) };
    });
  }

  /** Does what the user saw under this number. */
  choose(id: number): void {
    this.#clicks.get(id)?.();
  }

  #keep(id: number, click: () => void): void {
    this.#clicks.set(id, click);
    const [oldest] = this.#clicks.keys();
    if (this.#clicks.size > KEPT_CLICKS && oldest !== undefined) this.#clicks.delete(oldest);
  }
}
