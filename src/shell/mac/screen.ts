import type { Point, Rect, ShellScreen } from '../contract.js';
import type { DesktopHelper } from './desktopHelper.js';

/** The smallest display that a Mac of today has, below its menu bar. */
const ASSUMED_AREA: Rect = { x: 0, y: 25, width: 1280, height: 775 };

/** Displays and pointer as the helper told them last, counted from the top like the browser's. */
export class MacScreen implements ShellScreen {
  #pointer: Point = { x: ASSUMED_AREA.width / 2, y: ASSUMED_AREA.height / 2 };
  #areas: readonly Rect[] = [ASSUMED_AREA];

  constructor(helper: DesktopHelper) {
    helper.on('state', ({ pointer, screens }) => {
      const top = screens[0]?.whole.height;
      // A closed lid leaves none.
      if (top === undefined) return;
      this.#pointer = { x: Math.round(pointer.x), y: Math.round(top - pointer.y) };
      this.#areas = screens.map(({ work }) => ({ ...work, y: top - work.y - work.height }));
    });
  }

  pointer(): Point {
    return this.#pointer;
  }

  workAreas(): readonly Rect[] {
    return this.#areas;
  }

  frontWindow(): Promise<never> {
    return Promise.reject(new Error('only an X display tells the shell of the window in front'));
  }
}
