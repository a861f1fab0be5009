import koffi, { type TypeObject } from 'koffi';
import { type Handle, library } from './library.js';

const ole32 = library('ole32.dll');
const CoInitializeEx = ole32('int CoInitializeEx(void *reserved, uint32 kind)');
const CoCreateInstance = ole32(
  'int CoCreateInstance(void *classId, void *outer, uint32 context, void *interfaceId, _Out_ void **object)',
);
const CoUninitialize = ole32<void>('void CoUninitialize()');
export const CoTaskMemFree = ole32<void>('void CoTaskMemFree(void *memory)');

const APARTMENTS = { free: 0, single: 2 };
/** `CLSCTX_ALL`: wherever the class lives. */
export const ANYWHERE = 0x17;

/** A method of an interface: its place in the interface's table, and what it takes behind the object itself. */
export interface Method {
  readonly name: string;
  readonly slot: number;
  readonly type: TypeObject;
}

/** Parameters as C writes them, such as `uint32 index, _Out_ void **item`. */
export function method(name: string, slot: number, parameters = ''): Method {
  const type = koffi.proto(`int ${name.replace('.', '_')}(void *self${parameters && `, ${parameters}`})`);
  return { name, slot, type };
}

const QUERY_INTERFACE = method('IUnknown.QueryInterface', 0, 'void *interfaceId, _Out_ void **object');
const RELEASE = method('IUnknown.Release', 2);

export class ComError extends Error {
  readonly result: number;

  constructor(what: string, result: number) {
    super(`${what} failed (0x${(result >>> 0).toString(16)})`);
    this.result = result >>> 0;
  }
}

/** An object of the system. Whoever has one holds it with `using`, which gives it back. */
export class ComObject implements Disposable {
  private constructor(private readonly address: bigint) {}

  static create(classId: string, interfaceId: string): ComObject {
    return ComObject.from('CoCreateInstance', (out) =>
      CoCreateInstance(guid(classId), null, ANYWHERE, guid(interfaceId), out),
    );
  }

  /** The object that a function hands out through its last parameter. */
  static from(what: string, call: (out: Handle[]) => number): ComObject {
    const out: Handle[] = [null];
    const result = call(out);
    if (result < 0 || !out[0]) throw new ComError(what, result);
    return new ComObject(out[0]);
  }

  /** Throws when the method reports a failure. */
  call(what: Method, ...args: unknown[]): void {
    const result = this.#invoke(what, args);
    if (result < 0) throw new ComError(what.name, result);
  }

  /** The number that a method hands out through its last parameter. */
  number(what: Method, ...args: unknown[]): number {
    const out: [number] = [0];
    this.call(what, ...args, out);
    return out[0];
  }

  /** The object that a method hands out through its last parameter. */
  object(what: Method, ...args: unknown[]): ComObject {
    return ComObject.from(what.name, (out) => this.#invoke(what, [...args, out]));
  }

  as(interfaceId: string): ComObject {
    return this.object(QUERY_INTERFACE, guid(interfaceId));
  }

  [Symbol.dispose](): void {
    this.#invoke(RELEASE, []);
  }

  #invoke({ slot, type }: Method, args: readonly unknown[]): number {
    const table = koffi.decode(this.address, 'void *');
    return koffi.call(koffi.decode(table, slot * koffi.sizeof('void *'), 'void *'), type, this.address, ...args);
  }
}

/** Lets this thread use objects. Dialogs and the shell need an apartment of the `single` kind. */
export function joinCom(apartment: keyof typeof APARTMENTS): void {
  // A thread that is in an apartment already stays there, which serves as well.
  CoInitializeEx(null, APARTMENTS[apartment]);
}

/** For a thread that ends before its process does. */
export function leaveCom(): void {
  CoUninitialize();
}

/** An identifier as it lies in memory: the first three groups with their lowest byte first. */
export function guid(text: string): Buffer {
  const groups = text.split('-').map((group) => Buffer.from(group, 'hex'));
  return Buffer.concat(groups.map((group, index) => (index < 3 ? group.reverse() : group)));
}
