import { SSH_COLUMN_SCRIPTS, type SshBar } from '../../../../shared/sweep/dayView/sshColumn.js';
import type { Sweep } from '../sweep.js';
import { FIXTURE_REMOTE_SOURCE, FIXTURE_SSH_SESSION } from '../syntheticDay/facts.js';
import { json } from '../wording.js';

export async function probeSshColumn(sweep: Sweep): Promise<void> {
  const column = await sweep.scripts(SSH_COLUMN_SCRIPTS).column();
  sweep.expectInTurn([
    [column?.head === 'SSH', 'the day view has no SSH column'],
    [
      column?.bars.length === 1 && column.bars.every(isTheLogin),
      `the SSH column does not draw the login of the remote host: ${json(column)}`,
    ],
  ]);
}

function isTheLogin({ remote, source, aria, height }: SshBar): boolean {
  const isNamed = aria.includes(FIXTURE_SSH_SESSION.tty) && aria.includes(FIXTURE_REMOTE_SOURCE.label);
  return remote && source === FIXTURE_REMOTE_SOURCE.id && isNamed && height > 0;
}
