/** Below this age a list counts as current. */
const REFRESH_AFTER_MS = 30_000;

/**
 * The tool takes up to ten seconds on a busy machine. An older list only risks that a crashed program seems to go on
 * for that long, so nobody waits for a new one while there is one younger than this.
 */
const LONGEST_USE_MS = 10 * 60_000;

/** The names of the running programs, read in the background whenever somebody needs them. */
export class ProcessList {
  #list: { readonly atMs: number; readonly names: ReadonlySet<string> } | null = null;
  #refresh: Promise<ReadonlySet<string>> | null = null;
  #refreshFailed = false;

  constructor(
    private readonly readList: () => Promise<string>,
    private readonly now: () => number,
  ) {}

  /** How old the list in use is when it could not be renewed; null otherwise. */
  get staleForMs(): number | null {
    return this.#refreshFailed && this.#list ? this.now() - this.#list.atMs : null;
  }

  /** Image names in lower case. Rejects when there is no list that could still be used. */
  async imageNames(): Promise<ReadonlySet<string>> {
    const ageMs = this.#list ? this.now() - this.#list.atMs : Number.POSITIVE_INFINITY;
    if (this.#list && ageMs < REFRESH_AFTER_MS) return this.#list.names;
    this.#refresh ??= this.#read().finally(() => {
      this.#refresh = null;
    });
    if (!this.#list || ageMs >= LONGEST_USE_MS) return this.#refresh;
    // Nobody waits for this one; `staleForMs` tells of its failure.
    this.#refresh.catch(() => undefined);
    return this.#list.names;
  }

  async #read(): Promise<ReadonlySet<string>> {
    try {
      const names = parseTasklistCsv(await this.readList());
      this.#list = { atMs: this.now(), names };
      this.#refreshFailed = false;
      return names;
    } catch (error) {
      this.#refreshFailed = true;
      throw error;
    }
  }
}

/** Should the tool print its header after all, in one of our languages. */
const HEADER_NAMES: readonly string[] = ['image name', 'abbildname'];

/** The first column of the process list. */
export function parseTasklistCsv(text: string): Set<string> {
  const names = text.split(/\r?\n/).map((line) => (parseCsvLine(line)[0] ?? '').trim().toLowerCase());
  return new Set(names.filter((name) => name !== '' && !HEADER_NAMES.includes(name)));
}

/** The fields of a line. Quotes hold commas together, and two of them stand for one. */
function parseCsvLine(line: string): string[] {
  const fields: string[] = [];
  let field = '';
  let quoted = false;
  for (let index = 0; index < line.length; index++) {
    const character = line.charAt(index);
    if (character === '"' && quoted && line[index + 1] === '"') {
      field += '"';
      index += 1;
    } else if (character === '"') {
      quoted = !quoted;
    } else if (character === ',' && !quoted) {
      fields.push(field);
      field = '';
    } else {
      field += character;
    }
  }
  return [...fields, field];
}
