import { scriptGroup } from '../scriptGroup.js';

export interface ManualToken {
  readonly feed: readonly string[];
  /** The captions of the rows to copy. */
  readonly copies: readonly string[];
  readonly open: boolean;
  readonly focused: string;
}

export interface ConnectionReading {
  readonly switchLabel: string;
  readonly checkedBefore: boolean;
  readonly summary: string;
  /** To copy, with the new port. */
  readonly address: string;
  readonly focused: string;
  /** To copy, once the connection is off. */
  readonly addressOff: string;
  readonly offShown: boolean;
  readonly offStatus: string;
}

/** Each answers null without the controls that it needs. */
export const PAIRING_AREA_SCRIPTS = scriptGroup<{
  createToken(label: string): Promise<ManualToken | null>;
  widenLog(): { readonly before: number; readonly after: number; readonly stored: string } | null;
  movePortAndSwitchOff(port: number): Promise<ConnectionReading | null>;
  switchOn(): Promise<{ readonly checked: boolean; readonly warning: boolean; readonly focused: string } | null>;
}>('pairingArea');
