import type { StartCommand } from '../../shell/contract.js';

/** The program as a Linux desktop reads it; `lines` are what else this file says. */
export function desktopFile({ executable, args }: StartCommand, comment: string, lines: readonly string[]): string {
  return `[Desktop Entry]
Type=Application
Version=1.0
Name=Orvane Novlet
Comment=${comment}
Exec=${escaped([executable, ...args].map(quoteForExec).join(' '))}
Terminal=false
${lines.join('\n')}
`;
}

/** A text as a value of the file. */
export function escaped(text: string): string {
  return text.replaceAll('\\', '\\\\').replaceAll('\n', '\\n').replaceAll('\r', '\\r');
}

/** Read as a value of the file, the line is read once more as a command. */
function quoteForExec(argument: string): string {
  return `"${argument.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`;
}

/** The command in such a file. */
export function wordsOfExec(entry: string): string[] {
  const value = /^Exec=(.*)$/m.exec(entry)?.[1] ?? '';
  const command = value.replace(/\\(.)/g, (_, sign) => (sign === 'n' ? '\n' : sign === 'r' ? '\r' : sign));
  const words = command.matchAll(/"((?:[^"\\]|\\.)*)"/gs);
  return [...words].map(([, word = '']) => word.replace(/\\(.)/gs, '$1').replaceAll('%%', '%'));
}
