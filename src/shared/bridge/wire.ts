/** What the scripts of a page tell the shell, as one JSON text each. */
export type PageMessage =
  | { readonly kind: 'request'; readonly id: number; readonly channel: string; readonly payload?: unknown }
  | { readonly kind: 'report'; readonly channel: string; readonly payload?: unknown }
  /** The window lost the focus, or its place, size or state may have changed. */
  | {
      readonly kind: 'window';
      readonly event: 'blur' | 'changed';
      readonly width: number;
      readonly height: number;
      readonly hidden: boolean;
    }
  /** The bridge script ended with an error. */
  | { readonly kind: 'broken'; readonly message: string };

/** What the shell tells the bridge script of a page. */
export type ShellMessage =
  | { readonly kind: 'answer'; readonly id: number; readonly value?: unknown }
  | { readonly kind: 'refusal'; readonly id: number; readonly message: string }
  | { readonly kind: 'push'; readonly channel: string; readonly payload?: unknown };

/** The shell's end of the line, as the bridge scripts see it. */
export interface ShellLine {
  send(message: string): void;
  /** Messages arrive as JSON, long ones as base64 of their deflated JSON, which never begins with a brace. */
  receive(run: (message: string) => void): void;
  /** Whether the user may look inside the page: in a run from the sources. */
  readonly hasDevTools: boolean;
}
