import type { BilingualText } from '../../shared/i18n/texts.js';
import { SOURCE_ID_PATTERN } from '../../shared/model/signals.js';
import { invalid, isPlainObject, type ValidationResult, valid } from '../../shared/model/validation.js';
import { sshAliasProblem } from '../../shared/remote/sshAlias.js';
import { fieldOf, YES_OR_NO } from './payload.js';

const MAX_REMOTE_PATH_LENGTH = 1024;
const MAX_HOST_LABEL_LENGTH = 100;
const MAX_EXISTING_IDS = 100;

const NO_PATH: BilingualText = { de: 'Kein Pfad angegeben.', en: 'No path given.' };

/** A destination of the SSH client. Whether the program may connect to it is another question. */
export function validateSshAliasField(payload: unknown): ValidationResult<string> {
  const value = fieldOf(payload, 'alias');
  if (typeof value !== 'string') return invalid('alias', { de: 'Kein SSH-Host angegeben.', en: 'No SSH host given.' });
  const alias = value.trim();
  const problem = sshAliasProblem(alias);
  return problem === null ? valid(alias) : invalid('alias', problem);
}

/** A folder on a remote machine, in the form that the collectors over there take. */
export function validateRemotePathField(payload: unknown, field = 'path', fallback?: string): ValidationResult<string> {
  const { [field]: value = fallback } = isPlainObject(payload) ? payload : {};
  if (typeof value !== 'string') return invalid(field, NO_PATH);
  const path = value.trim() || (fallback ?? '');
  if (path === '') return invalid(field, NO_PATH);
  if (path.length > MAX_REMOTE_PATH_LENGTH) {
    return invalid(field, {
      de: `Der Pfad darf höchstens ${MAX_REMOTE_PATH_LENGTH} Zeichen lang sein.`,
      en: `The path may be at most ${MAX_REMOTE_PATH_LENGTH} characters long.`,
    });
  }
  if (/[\0\r\n]/.test(path)) {
    return invalid(field, {
      de: 'Der Pfad darf keine Zeilenumbrüche oder Nullzeichen enthalten.',
      en: 'The path must not contain line breaks or null characters.',
    });
  }
  return /^(~$|~\/|\/)/.test(path)
    ? valid(path)
    : invalid(field, {
        de: 'Pfade auf dem Rechner beginnen mit / oder ~/.',
        en: 'Paths on the machine start with / or ~/.',
      });
}

export function validateKnownHostId(payload: unknown, knownIds: readonly string[]): ValidationResult<string> {
  const id = fieldOf(payload, 'id');
  if (!isHostId(id)) return invalid('id', { de: 'Ungültige Rechner-Kennung.', en: 'Invalid machine ID.' });
  return knownIds.includes(id)
    ? valid(id)
    : invalid('id', { de: 'Diesen Rechner gibt es nicht (mehr).', en: 'This machine does not exist (any more).' });
}

export interface NewHostRequest {
  readonly alias: string;
  /** Empty when the alias is to name the host. */
  readonly label: string;
  /** Ids that are taken, those of hosts in the form that are not saved yet included. */
  readonly existingIds: readonly string[];
  readonly importHistory: boolean;
}

export function validateNewHostRequest(payload: unknown): ValidationResult<NewHostRequest> {
  const alias = validateSshAliasField(payload);
  if (!alias.ok) return alias;
  const label = fieldOf(payload, 'label') ?? '';
  if (typeof label !== 'string' || label.length > MAX_HOST_LABEL_LENGTH) {
    return invalid('label', {
      de: `Der Anzeigename darf höchstens ${MAX_HOST_LABEL_LENGTH} Zeichen lang sein.`,
      en: `The display name may be at most ${MAX_HOST_LABEL_LENGTH} characters long.`,
    });
  }
  const existingIds = fieldOf(payload, 'existingIds') ?? [];
  if (!Array.isArray(existingIds) || existingIds.length > MAX_EXISTING_IDS || !existingIds.every(isHostId)) {
    return invalid('existingIds', {
      de: 'Ungültige Liste der vorhandenen Rechner.',
      en: 'Invalid list of existing machines.',
    });
  }
  const importHistory = fieldOf(payload, 'importHistory');
  if (importHistory !== undefined && typeof importHistory !== 'boolean') return invalid('importHistory', YES_OR_NO);
  return valid({
    alias: alias.value,
    label: label.replace(/\p{Cc}/gu, ' ').trim(),
    existingIds: [...existingIds],
    importHistory: importHistory ?? true,
  });
}

function isHostId(value: unknown): value is string {
  return typeof value === 'string' && SOURCE_ID_PATTERN.test(value);
}
