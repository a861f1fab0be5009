import { z } from 'zod';
import type { MenuEntry } from '../common/menuEntries.js';

// The lines that pass between this program and `native/mac/desktop-helper.swift`.

/** Each says all there is to say of its subject, so the last one of each brings a new helper up to date. */
export type HelperCommand =
  | {
      readonly command: 'tray';
      /** A PNG in base64; null takes the item out of the menu bar. */
      readonly icon: string | null;
      readonly template?: boolean;
      readonly tooltip?: string;
      readonly menu?: readonly MenuEntry[];
    }
  | {
      readonly command: 'shortcuts';
      readonly shortcuts: readonly { readonly id: number; readonly keyCode: number; readonly modifiers: number }[];
    };

/** As the system counts: from the lower left corner of the first display, upwards. */
const point = z.object({ x: z.number(), y: z.number() });
const box = point.extend({ width: z.number(), height: z.number() });

const helperEvent = z.discriminatedUnion('event', [
  // Every second, and before each choice.
  z.object({
    event: z.literal('state'),
    idleSeconds: z.number(),
    screenLocked: z.boolean(),
    onConsole: z.boolean(),
    dark: z.boolean(),
    pointer: point,
    screens: z.array(z.object({ whole: box, work: box })),
  }),
  z.object({ event: z.literal('power'), name: z.enum(['suspend', 'resume', 'shutdown']) }),
  z.object({ event: z.literal('menu'), id: z.number() }),
  z.object({ event: z.literal('shortcut'), id: z.number() }),
  // A shortcut that the system did not grant.
  z.object({ event: z.literal('refused'), id: z.number(), status: z.number() }),
]);

export type HelperEvent = z.infer<typeof helperEvent>;

/** Null for whatever else a library of the system prints. */
export function parseHelperEvent(line: string): HelperEvent | null {
  try {
    return helperEvent.parse(JSON.parse(line));
  } catch {
    return null;
  }
}
