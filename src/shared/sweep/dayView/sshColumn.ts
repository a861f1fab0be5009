import { scriptGroup } from '../scriptGroup.js';

export interface SshBar {
  readonly remote: boolean;
  readonly source: string;
  readonly label: string;
  readonly aria: string;
  readonly height: number;
}

export const SSH_COLUMN_SCRIPTS = scriptGroup<{
  column(): { readonly head: string; readonly width: number; readonly bars: readonly SshBar[] } | null;
}>('sshColumn');
