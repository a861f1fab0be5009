import type { Off, ShellLook, ThemeSource } from '../contract.js';

/** The choice between light and dark: the user's own, or else what each system reports through `setSystemDark`. */
export abstract class ThemedLook implements ShellLook {
  readonly #listeners = new Set<(dark: boolean) => void>();
  #theme: ThemeSource = 'system';
  #systemDark = false;

  abstract languages(): readonly string[];
  abstract regionalFormat(): string | undefined;

  get theme(): ThemeSource {
    return this.#theme;
  }

  set theme(theme: ThemeSource) {
    this.#change(() => {
      this.#theme = theme;
    });
  }

  get dark(): boolean {
    return this.#theme === 'system' ? this.#systemDark : this.#theme === 'dark';
  }

  onDark(run: (dark: boolean) => void): Off {
    this.#listeners.add(run);
    return () => this.#listeners.delete(run);
  }

  setSystemDark(isDark: boolean): void {
    this.#change(() => {
      this.#systemDark = isDark;
    });
  }

  #change(change: () => void): void {
    const before = this.dark;
    change();
    if (this.dark !== before) for (const run of [...this.#listeners]) run(this.dark);
  }
}
