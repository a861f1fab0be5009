import path from 'node:path';
import koffi from 'koffi';

/** A handle or an address; null is the system's NULL. */
export type Handle = bigint | null;

/** A function of the system. Its declaration says what it takes, and a call that does not fit throws. */
export interface SystemCall<Result> {
  (...args: unknown[]): Result;
  /** The same on a thread of the pool, for a call that waits for another program. */
  later(...args: unknown[]): Promise<Result>;
}

/** Turns a declaration in C into the function, which is looked up at its first call. */
export type Library = <Result = number>(declaration: string) => SystemCall<Result>;

export const kernel32 = library('kernel32.dll');
export const user32 = library('user32.dll');
export const shell32 = library('shell32.dll');

/** Why the last call of this thread failed. */
export const GetLastError = kernel32('uint32 GetLastError()');

/** A library of the system, always from its own folder: a file of that name beside the program is not asked. */
export function library(name: string): Library {
  let loaded: ReturnType<typeof koffi.load> | undefined;
  return <Result>(declaration: string) => {
    let found: ReturnType<NonNullable<typeof loaded>['func']> | undefined;
    const find = () => {
      loaded ??= koffi.load(path.join(process.env['SystemRoot'] ?? 'C:\\Windows', 'System32', name));
      found ??= loaded.func(declaration);
      return found;
    };
    const later = (...args: unknown[]) =>
      new Promise<Result>((resolve, reject) => {
        find().async(...args, (error: unknown, result: Result) => (error ? reject(error) : resolve(result)));
      });
    return Object.assign((...args: unknown[]): Result => find()(...args), { later });
  };
}

/** What a call that answered "false" means. Ask before any other call. */
export function lastError(what: string): Error {
  return new Error(`${what} failed (error ${GetLastError()})`);
}

/** Room for a text of this many characters, its closing zero included. */
export function textBuffer(length: number): Buffer {
  return Buffer.alloc(length * 2);
}

/** The text that the system wrote into a buffer. */
export function textIn(buffer: Buffer): string {
  let end = 0;
  while (end + 1 < buffer.length && buffer.readUInt16LE(end) !== 0) end += 2;
  return buffer.toString('utf16le', 0, end);
}
