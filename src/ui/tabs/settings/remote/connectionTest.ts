import type { RemoteCheck } from '../../../../shared/bridge/remote.js';
import { t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { currentHost, type HostView } from './hostView.js';
import { answerOf, showOutcome } from './outcome.js';

const MARKS = { ok: '✓', warn: '!', error: '✗' } as const;

/** Tests with the values of the form, saved or not. */
export async function testConnection(view: HostView): Promise<void> {
  const { answers, frame, live } = view;
  const { sshAlias, claude, codex, copilot } = view.host;
  answers.test = 'running';
  live.changed('test');
  const answer = await answerOf(
    tracker.testRemote(sshAlias, claude.projectsDir, codex.sessionsDir, copilot.sessionStateDir),
  );
  answers.test = answer;
  live.changed('test');
  const git = currentHost(view)?.git;
  if (!answer.ok || !answer.value.gitEmail || git === undefined || git.authorEmails.length > 0) return;
  git.authorEmails = [answer.value.gitEmail];
  frame.render();
}

export function buildTestButton(view: HostView): HTMLElement {
  return view.live.busyButton('test', {
    focusKey: 'remote-test',
    text: t({ de: 'Verbindung testen', en: 'Test connection' }),
    busyText: t({ de: 'wird getestet…', en: 'testing…' }),
    isBusy: () => view.answers.test === 'running',
    press: () => testConnection(view),
  });
}

export function buildTestOutcome({ answers, live }: HostView): HTMLElement {
  const box = live.box(['test'], 'remote-test', () =>
    showOutcome(answers.test, ({ checks }) => [append(el('ul', 'remote-checklist'), ...checks.map(buildCheck))]),
  );
  box.ariaLive = 'polite';
  return box;
}

function buildCheck({ status, label, message }: RemoteCheck): HTMLElement {
  return append(
    el('li', `is-${status}`),
    el('span', 'remote-check-mark', MARKS[status]),
    el('strong', '', label),
    el('span', 'is-selectable', message),
  );
}
