import { randomBytes } from 'node:crypto';
import { SystemToolError, type SystemTools } from './systemTools.js';

const KEY_BYTES = 32;
const ACCOUNT = 'master-key';
const NOT_FOUND = 44;

/** The program's own key in the user's keychain, made at the first call. Rejects while the keychain stays locked. */
export async function fetchMasterKey(tools: SystemTools, programName: string): Promise<Buffer> {
  const stored = await findKey(tools, programName);
  if (stored) return stored;
  const key = randomBytes(KEY_BYTES).toString('hex');
  const input = `add-generic-password -s "${programName}" -a ${ACCOUNT} -w ${key}\n`;
  // Fails when another copy of the program was first; then its key is the one.
  await tools.run('security', ['-i'], { input, asksUser: true }).catch(() => {});
  const created = await findKey(tools, programName);
  if (!created) throw new Error('the keychain did not keep the key');
  return created;
}

async function findKey(tools: SystemTools, programName: string): Promise<Buffer | null> {
  try {
    const question = ['find-generic-password', '-s', programName, '-a', ACCOUNT, '-w'];
    const key = Buffer.from((await tools.run('security', question, { asksUser: true })).trim(), 'hex');
    if (key.length !== KEY_BYTES) throw new Error('the keychain holds something else under the name of the key');
    return key;
  } catch (error) {
    if (error instanceof SystemToolError && error.exitCode === NOT_FOUND) return null;
    throw error;
  }
}
