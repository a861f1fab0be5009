import { readFile } from 'node:fs/promises';
import path from 'node:path';

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.woff2': 'font/woff2',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ico': 'image/x-icon',
};

export interface PageFile {
  readonly type: string;
  readonly body: Buffer;
}

/** The one folder from which pages, scripts, styles, fonts and images are read. */
export class PageFolder {
  #root: string | null = null;

  serve(folder: string): void {
    this.#root = path.resolve(folder);
  }

  /** The file at a path of the private origin; null when there is none, or when the path leads out of the folder. */
  async read(urlPath: string): Promise<PageFile | null> {
    const type = TYPES[path.extname(urlPath)];
    if (this.#root === null || type === undefined) return null;
    try {
      const file = path.join(this.#root, decodeURIComponent(urlPath));
      if (!file.startsWith(this.#root + path.sep)) return null;
      return { type, body: await readFile(file) };
    } catch {
      // No such file, or an address that is none.
      return null;
    }
  }
}
