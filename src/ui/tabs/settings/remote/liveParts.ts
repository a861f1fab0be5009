import { append, el } from '../../../shared/elements.js';
import { focusByKey, focusedKey, keyedButton } from '../../../shared/focusKeys.js';

export type Topic = 'status' | 'test' | 'aliases' | 'adding' | 'folders' | 'checks' | 'suggestions' | 'browser';

type Content = readonly (HTMLElement | false)[];

/**
 * The parts of the current drawing that follow an answer. A machine may take half a minute, and whoever types meanwhile
 * keeps their field: an answer draws only what shows it.
 */
export class LiveParts {
  #parts: { readonly topics: readonly Topic[]; readonly draw: () => void }[] = [];

  /** Draws now, and again whenever one of the topics changes. */
  follow(topics: readonly Topic[], draw: () => void): void {
    this.#parts.push({ topics, draw });
    draw();
  }

  changed(topic: Topic): void {
    for (const { topics, draw } of [...this.#parts]) if (topics.includes(topic)) draw();
  }

  /** The drawing is gone. */
  clear(): void {
    this.#parts = [];
  }

  /** An element whose content is built anew. The focus stays with its key, or at least inside. */
  box(topics: readonly Topic[], className: string, build: () => Content): HTMLElement {
    const box = el('div', `live-box ${className}`.trim());
    this.follow(topics, () => {
      const key = focusedKey(box);
      box.replaceChildren();
      append(box, ...build());
      if (key !== null && !focusByKey(box, key)) box.querySelector<HTMLElement>('button:enabled')?.focus();
    });
    return box;
  }

  /** A button that says what goes on while its work runs, and gets the focus back that being disabled took from it. */
  busyButton(topic: Topic, options: BusyButtonOptions): HTMLButtonElement {
    const { className = 'btn', focusKey, text, busyText, isBusy, press } = options;
    const button = keyedButton(className, text, focusKey, press);
    let hadFocus = false;
    this.follow([topic], () => {
      hadFocus ||= document.activeElement === button;
      button.disabled = isBusy();
      button.textContent = button.disabled ? busyText : text;
      if (button.disabled) return;
      if (hadFocus && document.activeElement === document.body) button.focus({ preventScroll: true });
      hadFocus = false;
    });
    return button;
  }
}

export interface BusyButtonOptions {
  readonly className?: string;
  readonly focusKey: string;
  readonly text: string;
  readonly busyText: string;
  isBusy(): boolean;
  press(): void;
}
