import type { RemoteHostRemoved } from '../../../../shared/bridge/remote.js';
import { formatCount } from '../../../../shared/i18n/formatters.js';
import { t, tf } from '../../../../shared/i18n/texts.js';
import { askToConfirm } from '../../../shared/confirmDialog.js';
import type { Message } from '../../../shared/message.js';
import { STILL_IN_FILE } from '../../data/deletionTexts.js';
import { hostName } from '../sections.js';
import type { HostView } from './hostView.js';
import { answerOf } from './outcome.js';

const REMOVE = {
  de: (name: string) => `Rechner „${name}“ entfernen?`,
  en: (name: string) => `Remove machine “${name}”?`,
};
const DELETE_SIGNALS = {
  de: (name: string) =>
    `Auch die bisher aufgezeichneten Signale von „${name}“ löschen?\n\nOK: löschen. Abbrechen: behalten – sie bleiben in der „Tagesansicht“ sichtbar.\n\nMit den Signalen werden auch die täglichen Sicherungen gelöscht, in denen sie stehen; gleich danach entsteht eine neue ohne sie.`,
  en: (name: string) =>
    `Also delete the signals recorded so far from “${name}”?\n\nOK: delete. Cancel: keep them – they stay visible in “Day view”.\n\nThe daily backups that contain the signals are deleted with them; a new one without them is written right after.`,
};
const SIGNALS_KEPT = {
  de: (name: string) => `„${name}“ entfernt, die Signale bleiben erhalten.`,
  en: (name: string) => `“${name}” removed, its signals are kept.`,
};
const SIGNALS_DELETED = {
  de: (name: string, rows: number) => `„${name}“ entfernt, ${formatCount(rows)} Signale gelöscht.`,
  en: (name: string, rows: number) =>
    `“${name}” removed, ${formatCount(rows)} ${rows === 1 ? 'signal' : 'signals'} deleted.`,
};

/** Asks, and removes the host at once. Answers whether it is gone. */
export async function removeHost({ frame, host }: HostView): Promise<boolean> {
  const name = hostName(host);
  if (!(await askToConfirm(tf(REMOVE, name), t({ de: 'Entfernen', en: 'Remove' })))) return false;
  // A host that is being saved just now is a saved one.
  await frame.whenSaved();
  if (!frame.isSavedHost(host.id)) {
    const { hosts } = frame.config.remote;
    const index = hosts.findIndex(({ id }) => id === host.id);
    if (index === -1) return true;
    hosts.splice(index, 1);
    frame.entryRemoved('remote.hosts', index);
    frame.render();
    return true;
  }
  const deletesSignals = await askToConfirm(tf(DELETE_SIGNALS, name));
  const answer = await answerOf(tracker.removeRemoteHost(host.id, deletesSignals));
  frame.message(answer.ok ? removedMessage(name, answer.value) : { kind: 'error', text: answer.message });
  if (answer.ok) frame.hostRemoved(answer.value.config, deletesSignals);
  else frame.updateDirty();
  return answer.ok;
}

function removedMessage(name: string, { warning, deleted, isStillInFile }: RemoteHostRemoved): Message {
  if (warning) return { kind: 'warn', text: warning };
  const text = deleted ? tf(SIGNALS_DELETED, name, deleted.rows) : tf(SIGNALS_KEPT, name);
  return isStillInFile ? { kind: 'warn', text: `${text} ${t(STILL_IN_FILE)}` } : { kind: 'ok', text };
}
