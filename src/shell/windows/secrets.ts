import koffi from 'koffi';
import { type Handle, kernel32, lastError, library, type SystemCall } from '../../win32/library.js';
import type { ShellSecrets } from '../contract.js';

koffi.struct('DATA_BLOB', { size: 'uint32', bytes: 'void *' });

const crypt32 = library('crypt32.dll');
const PARAMETERS =
  'DATA_BLOB *input, void *description, void *entropy, void *reserved, void *prompt, uint32 flags, _Out_ DATA_BLOB *output';
const CryptProtectData = crypt32(`int CryptProtectData(${PARAMETERS})`);
const CryptUnprotectData = crypt32(`int CryptUnprotectData(${PARAMETERS})`);
const LocalFree = kernel32<Handle>('void *LocalFree(void *memory)');

const CRYPTPROTECT_UI_FORBIDDEN = 1;

/** The system's data protection, whose key comes from the user's logon. */
export const windowsSecrets: ShellSecrets = {
  available() {
    try {
      windowsSecrets.encrypt('probe');
      return true;
    } catch {
      // A temporary profile has no key.
      return false;
    }
  },
  encrypt: (text) => convert('encryption', CryptProtectData, Buffer.from(text, 'utf8')),
  decrypt: (bytes) => convert('decryption', CryptUnprotectData, bytes).toString('utf8'),
};

function convert(what: string, call: SystemCall<number>, bytes: Uint8Array): Buffer {
  const output: { size: number; bytes: Handle } = { size: 0, bytes: null };
  const input = { size: bytes.length, bytes };
  if (!call(input, null, null, null, null, CRYPTPROTECT_UI_FORBIDDEN, output)) throw lastError(what);
  const copy = Buffer.from(output.size === 0 ? [] : (koffi.decode(output.bytes, 'uint8', output.size) as Uint8Array));
  LocalFree(output.bytes);
  return copy;
}
