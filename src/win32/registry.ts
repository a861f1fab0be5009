import { library, textIn } from './library.js';

const advapi32 = library('advapi32.dll');
const RegGetValueW = advapi32(
  'int RegGetValueW(intptr_t root, str16 key, str16 name, uint32 kinds, void *kind, _Out_ void *data, _Inout_ uint32 *size)',
);
const RegSetKeyValueW = advapi32(
  'int RegSetKeyValueW(intptr_t root, str16 key, str16 name, uint32 kind, void *data, uint32 size)',
);
const RegDeleteKeyValueW = advapi32('int RegDeleteKeyValueW(intptr_t root, str16 key, str16 name)');

const ROOTS = { classes: -0x8000_0000, user: -0x7fff_ffff };
const ANY_KIND = 0xffff;
const REG_SZ = 1;
const NOT_FOUND = 2;
const LARGEST_VALUE = 8_192;

/** A key of the registry. Every operation throws when the system refuses it; a missing value is no failure. */
export class RegistryKey {
  readonly #root: number;

  constructor(
    private readonly key: string,
    root: keyof typeof ROOTS = 'user',
  ) {
    this.#root = ROOTS[root];
  }

  bytes(name: string): Buffer | null {
    const data = Buffer.alloc(LARGEST_VALUE);
    const size: [number] = [data.length];
    const result = RegGetValueW(this.#root, this.key, name, ANY_KIND, null, data, size);
    return this.#isThere(result) ? data.subarray(0, size[0]) : null;
  }

  text(name: string): string | null {
    const data = this.bytes(name);
    return data && textIn(data);
  }

  /** Makes the key where it is missing. */
  setText(name: string, text: string): void {
    const data = Buffer.from(`${text}\0`, 'utf16le');
    const result = RegSetKeyValueW(this.#root, this.key, name, REG_SZ, data, data.length);
    if (result !== 0) throw refusal(result);
  }

  remove(name: string): void {
    this.#isThere(RegDeleteKeyValueW(this.#root, this.key, name));
  }

  #isThere(result: number): boolean {
    if (result !== 0 && result !== NOT_FOUND) throw refusal(result);
    return result === 0;
  }
}

function refusal(result: number): Error {
  return new Error(`the registry refused (error ${result})`);
}
