import assert from 'node:assert/strict';
import { describe, test } from 'node:test';
import { runInNewContext } from 'node:vm';
import { Presenter } from '../../../../src/main/checks/shots/presenter.js';
import type { WindowCheck, WindowOptions } from '../../../../src/shell/contract.js';
import { FakeWindow } from '../../../../src/shell/fake/fakeWindow.js';

/** Its page is drawn at once, but hears of a size only after some questions, and gets it `lostPx` too narrow. */
class LateWindow extends FakeWindow {
  readonly askedWidths: number[] = [];
  #page = { innerWidth: 1440, innerHeight: 900, document: { querySelectorAll: () => [{}] } };
  #questionsUntilResize = 0;

  constructor(private readonly lostPx: number) {
    super({ content: { width: 1440, height: 900 } } as WindowOptions);
  }

  override setContentSize(width: number, height: number): void {
    super.setContentSize(width, height);
    this.askedWidths.push(width);
    this.#questionsUntilResize = 4;
  }

  override get check(): WindowCheck {
    const run = async (script: string) => {
      if (--this.#questionsUntilResize === 0) {
        const { width, height } = this.contentSize();
        this.#page = { ...this.#page, innerWidth: width - this.lostPx, innerHeight: height };
      }
      return runInNewContext(script, this.#page);
    };
    return { run, addStyle: async () => {} } as unknown as WindowCheck;
  }
}

describe('the presenter sizes a page that hears of its size late', { concurrency: true }, () => {
  for (const [name, lostPx, askedWidths] of [
    ['once', 0, [1600]],
    ['and makes up for a pixel lost in rounding', 1, [1600, 1601]],
  ] as const) {
    test(name, async (t) => {
      // The presenter's pauses hold no process.
      const alive = setInterval(() => {}, 1000);
      t.after(() => clearInterval(alive));
      const window = new LateWindow(lostPx);
      const errors: string[] = [];
      await new Presenter({ mainWindow: { window, show() {}, send() {} }, days: [], language: 'de', errors }).open();
      assert.deepEqual([window.askedWidths, errors], [askedWidths, []]);
    });
  }
});
