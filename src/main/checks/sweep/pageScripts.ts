import { readFileSync } from 'node:fs';
import { SCRIPTS_GLOBAL, type ScriptGroup } from '../../../shared/sweep/scriptGroup.js';
import type { ShellWindow } from '../../../shell/contract.js';

/** The functions of a group as the main process has them: null when the window has gone, rejecting when one throws. */
export type Calls<Scripts> = {
  readonly [Name in keyof Scripts]: Scripts[Name] extends (...args: infer Args) => infer Result
    ? (...args: Args) => Promise<Awaited<Result> | null>
    : never;
};

/** Calls the scripts of the sweep in whichever page, and brings them along into one that has been loaded since. */
export class PageScripts {
  readonly #bundle: string;

  constructor(bundleFile: string) {
    this.#bundle = readFileSync(bundleFile, 'utf8');
  }

  of<Scripts>(group: ScriptGroup<Scripts>, windowOf: () => ShellWindow | null): Calls<Scripts> {
    const call = (name: string, args: unknown[]) =>
      unlessGone(windowOf(), (window) => this.#run(window, `.get(${json(group.name)}).${name}(...${json(args)})`));
    return new Proxy({} as Calls<Scripts>, {
      // A `then` would make a promise of it wherever it is awaited.
      get: (_, name) => (name === 'then' ? undefined : (...args: unknown[]) => call(String(name), args)),
    });
  }

  async #run(window: ShellWindow, call: string): Promise<unknown> {
    const answered = `Promise.resolve(${SCRIPTS_GLOBAL}${call}).then((value) => ({ value }))`;
    const answer =
      (await window.check.run<Answer | null>(`globalThis.${SCRIPTS_GLOBAL} ? ${answered} : null`)) ??
      (await window.check.run<Answer>(`${this.#bundle};${answered}`));
    return answer.value ?? null;
  }
}

/** What the action answers; null for a window that has gone, before it or under it. */
export async function unlessGone<Result>(
  window: ShellWindow | null,
  action: (window: ShellWindow) => Promise<Result>,
): Promise<Result | null> {
  if (window === null || window.destroyed) return null;
  try {
    return await action(window);
  } catch (error) {
    if (window.destroyed) return null;
    throw error;
  }
}

interface Answer {
  readonly value?: unknown;
}

const json = JSON.stringify;
