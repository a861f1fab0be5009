import { t } from '../i18n/texts.js';

/** A host name has at most 253 characters; a `user@` in front adds a few. */
const MAX_ALIAS_LENGTH = 255;

/**
 * Why a value cannot be the destination of the SSH client, in the language of the moment, or null when it can. Some
 * clients read a leading hyphen as an option even behind `--`, white space would split the argument, and older ones put
 * the host name unquoted into the shell of a `ProxyCommand`.
 */
export function sshAliasProblem(alias: unknown): string | null {
  if (typeof alias !== 'string' || alias === '') {
    return t({ de: 'Der SSH-Host darf nicht leer sein.', en: 'The SSH host must not be empty.' });
  }
  if (alias.length > MAX_ALIAS_LENGTH) {
    return t({
      de: 'Der SSH-Host darf höchstens 255 Zeichen lang sein.',
      en: 'The SSH host may be at most 255 characters long.',
    });
  }
  if (alias.startsWith('-')) {
    return t({ de: 'Der SSH-Host darf nicht mit „-“ beginnen.', en: 'The SSH host must not start with “-”.' });
  }
  if (/[\s\u0000-\u001f\u007f-\u009f]/.test(alias)) {
    return t({
      de: 'Der SSH-Host darf keine Leerzeichen oder Steuerzeichen enthalten.',
      en: 'The SSH host must not contain spaces or control characters.',
    });
  }
  if (/['"`$\\;&<>|(){}]/.test(alias.slice(alias.lastIndexOf('@') + 1))) {
    return t({
      de: 'Der SSH-Host darf keine Anführungszeichen und keines der Zeichen ` $ \\ ; & < > | ( ) { } enthalten.',
      en: 'The SSH host must not contain quotation marks or any of the characters ` $ \\ ; & < > | ( ) { }.',
    });
  }
  return null;
}

export function isValidSshAlias(alias: unknown): boolean {
  return sshAliasProblem(alias) === null;
}
