/** Tells the page of the main window whether it can be seen, so that it can rest while hidden. */
export class WindowVisibilityPush {
  /** A page considers itself seen until it is told otherwise. */
  #lastSent = true;

  constructor(private readonly send: (visible: boolean) => void) {}

  /** For a hide, minimise, show or restore, with the state it leads to: a window may report its own state late. */
  changed(visible: boolean): void {
    if (visible !== this.#lastSent) {
      this.loaded(visible);
    }
  }

  /** For every finished load: a page that starts hidden would see no event and leave its timers running all day. */
  loaded(visible: boolean): void {
    this.#lastSent = visible;
    this.send(visible);
  }
}
