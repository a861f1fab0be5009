// The process of one off-thread database check: `integrityWorker.js <database> <may write>`.
import { checkDatabase } from './health.js';
import type { DbCheckMessage } from './integrityCheck.js';

if (!process.send) throw new Error('the database check worker runs only as a child process');

function say(message: DbCheckMessage): void {
  process.send?.(message, undefined, undefined, () => {
    // The tracker died meanwhile, and this process is about to end.
  });
}

// Keeps the process until its parent has the answer and ends it, or is gone.
process.on('disconnect', () => process.exit());
say({ ready: true });
try {
  const [, , dbPath = '', allowWrite] = process.argv;
  say({ ok: true, health: checkDatabase(dbPath, { allowWrite: allowWrite === 'true' }) });
} catch (error) {
  say({ ok: false, message: error instanceof Error ? error.message : String(error) });
}
