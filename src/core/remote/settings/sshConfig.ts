import { isValidSshAlias } from '../../../shared/remote/sshAlias.js';

/** The two kinds of lines that tell which hosts there are. Everything else is left to the client. */
export type SshConfigEntry =
  | { readonly kind: 'host'; readonly aliases: readonly string[] }
  | { readonly kind: 'include'; readonly patterns: readonly string[] };

export function parseSshConfig(text: string): SshConfigEntry[] {
  return text.split('\n').flatMap((line): SshConfigEntry | [] => {
    // A byte order mark is trimmed like white space.
    const [, keyword, rest = ''] = /^(host|include)(?:\s*=|\s)(.*)$/is.exec(line.trim()) ?? [];
    const words = splitSshConfigArgs(rest);
    if (keyword === undefined || words.length === 0) return [];
    return keyword.toLowerCase() === 'host' ? { kind: 'host', aliases: words } : { kind: 'include', patterns: words };
  });
}

/** Double quotes group and know no escapes. A number sign at the start of a word begins a comment. */
export function splitSshConfigArgs(text: string): string[] {
  const words = text.match(/(?:[^\s"]|"[^"]*"?)+/g) ?? [];
  const comment = words.findIndex((word) => word.startsWith('#'));
  return words.slice(0, comment === -1 ? undefined : comment).map((word) => word.replaceAll('"', ''));
}

/** One that names a machine, not a pattern for many. */
export function isConcreteHostAlias(alias: string): boolean {
  return !/[*?!,]/.test(alias) && isValidSshAlias(alias);
}

/** In their order, each once. */
export function concreteHostAliases(entries: readonly SshConfigEntry[]): string[] {
  const aliases = entries.flatMap((entry) => (entry.kind === 'host' ? entry.aliases : []));
  return [...new Set(aliases)].filter(isConcreteHostAlias);
}
