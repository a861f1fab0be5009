/** A selection that somebody forgot must not freeze the board. */
const SELECTION_HOLD_MS = 30_000;

export function hasSelectionIn(element: Element): boolean {
  const selection = getSelection();
  return selection !== null && !selection.isCollapsed && element.contains(selection.anchorNode);
}

/**
 * Holds back the drawings that nobody asked for while the user has something in hand. A working agent changes the board
 * at nearly every poll, and a new drawing would swallow a click or drop the text that is being selected.
 */
export class UserHold {
  readonly #waiting = new Set<() => void>();
  #isPressed = false;
  #patience: ReturnType<typeof setTimeout> | undefined;
  #isPatienceOver = false;

  constructor(private readonly area: HTMLElement) {
    area.addEventListener('pointerdown', ({ button }) => {
      this.#isPressed ||= button === 0;
    });
    const release = () => {
      if (!this.#isPressed) return;
      this.#isPressed = false;
      // The click comes after the release, and needs its element.
      setTimeout(() => this.#proceed());
    };
    for (const name of ['pointerup', 'pointercancel', 'dragend', 'blur']) window.addEventListener(name, release);
    document.addEventListener('selectionchange', () => this.#proceed());
  }

  /** Draws now, or once the user lets go. The same function waits only once. */
  whenFree(draw: () => void): void {
    this.#waiting.add(draw);
    this.#proceed();
  }

  /** Everything was drawn for another reason, or need not be any more. */
  clear(): void {
    this.#waiting.clear();
    clearTimeout(this.#patience);
    this.#patience = undefined;
    this.#isPatienceOver = false;
  }

  #proceed(): void {
    if (this.#waiting.size === 0 || this.#isPressed) return;
    if (!this.#isPatienceOver && hasSelectionIn(this.area)) {
      this.#patience ??= setTimeout(() => {
        this.#isPatienceOver = true;
        this.#proceed();
      }, SELECTION_HOLD_MS);
      return;
    }
    const waiting = [...this.#waiting];
    this.clear();
    for (const draw of waiting) draw();
  }
}
