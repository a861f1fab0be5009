import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { UiUpdateStatus } from '../../src/shared/bridge/data.js';
import { PageStage, type StagedPage } from '../support/pages.js';
import { trackerAnswers, UPDATE } from '../support/trackerAnswers.js';

const stage = new PageStage();
after(() => stage.close());

const ACTION = 'button.rail-update-item';
const SWITCH = '.rail-update-menu input';

const click = (page: StagedPage, selector: string) =>
  page.run((wanted) => document.querySelector<HTMLElement>(wanted)?.click(), selector);
const lineReads = (page: StagedPage, text: string) =>
  page.until((wanted) => document.querySelector('.rail-update-text')?.textContent === wanted, text);
const push = (page: StagedPage, update: Partial<UiUpdateStatus>) =>
  page.window.push('tracker:update-changed', { ...UPDATE, ...update });

/** What is to be seen of the foot, and what of that can be pressed. */
const readFoot = (page: StagedPage) =>
  page.run(
    (action, preview) => {
      const seen = (selector: string) => document.querySelector(selector)?.checkVisibility() === true;
      const parts = { warn: '.rail-update-warn', bar: '.rail-update-bar', card: '.rail-update-card', action, preview };
      return Object.entries(parts)
        .filter(([, selector]) => seen(selector))
        .map(([name, selector]) => (document.querySelector(`${selector}:disabled`) ? `(${name})` : name))
        .join(' ');
    },
    ACTION,
    SWITCH,
  );

test('line, card and open menu follow every pushed state', async () => {
  const page = await stage.open({ answers: trackerAnswers() });
  await lineReads(page, 'novlet 0.9.0');
  await click(page, '.rail-update-line');
  const found = { availableVersion: '0.9.1' };
  const cases: readonly [Partial<UiUpdateStatus>, info: string, line: string, foot: string][] = [
    [{ phase: 'unavailable' }, 'Keine Updates.', 'novlet 0.9.0', ''],
    [{ phase: 'checking' }, 'Sucht nach einer neuen Version …', 'novlet 0.9.0', '(action) (preview)'],
    [{ phase: 'up-to-date', feedOverridden: true }, 'Aktuell. Sucht', 'novlet 0.9.0', 'action (preview)'],
    [
      { phase: 'downloading', ...found, progress: 42 },
      'Version 0.9.1 wird geladen … 42 %',
      'novlet 0.9.0 · lädt 0.9.1 · 42 %',
      'bar (action) (preview)',
    ],
    [
      { phase: 'error', message: 'offline', lastCheckMs: 0 },
      'offline · zuletzt gesucht',
      'Update fehlgeschlagen',
      'warn action preview',
    ],
    [{ phase: 'ready', ...found }, 'Version 0.9.1 ist geladen', 'novlet 0.9.0', 'card action (preview)'],
  ];
  for (const [update, info, line, foot] of cases) {
    push(page, update);
    await page.until((text) => document.querySelector('.rail-update-info')?.textContent.startsWith(text), info);
    await lineReads(page, line);
    assert.equal(await readFoot(page), foot, update.phase);
  }
  const liesOverPage = await page.run(() => {
    const [menu, line, rail] = ['.rail-update-menu', '.rail-update-line', '.rail'].map((selector) =>
      document.querySelector(selector)?.getBoundingClientRect(),
    );
    return menu && line && rail && menu.bottom <= line.top && menu.right > rail.right;
  });
  assert.equal(liesOverPage, true);
  assert.deepEqual(page.problems, []);
});

test('an answer that a push has overtaken is dropped', async () => {
  const asked = Promise.withResolvers<void>();
  const answer = Promise.withResolvers<UiUpdateStatus>();
  const late = () => {
    asked.resolve();
    return answer.promise;
  };
  const page = await stage.open({ answers: trackerAnswers({ 'tracker:update-status': late }) });
  await asked.promise;
  push(page, { phase: 'error' });
  await lineReads(page, 'Update fehlgeschlagen');
  answer.resolve(UPDATE);
  // Answers arrive in the order in which they are given.
  await page.run(() => tracker.getStatus());
  assert.equal(await readFoot(page), 'warn');
});

test('a look that the user asks for shows its outcome for a moment, and the keyboard keeps its place', async () => {
  const answer = Promise.withResolvers<UiUpdateStatus>();
  const page = await stage.open({ answers: trackerAnswers({ 'tracker:update-check': () => answer.promise }) });
  await lineReads(page, 'novlet 0.9.0');
  await click(page, '.rail-update-line');
  await page.until((action) => document.querySelector(action)?.checkVisibility(), ACTION);
  await page.run((action) => document.querySelector<HTMLElement>(action)?.focus(), ACTION);
  await click(page, ACTION);
  await lineReads(page, 'novlet 0.9.0 · sucht …');
  await page.until(() => document.activeElement === document.body);
  answer.resolve({ ...UPDATE, phase: 'up-to-date' });
  await lineReads(page, 'novlet 0.9.0 · aktuell');
  assert.ok(await page.run((action) => document.activeElement?.matches(action), ACTION));
  await lineReads(page, 'novlet 0.9.0');
});

test('the switch and the card ask the main process', async () => {
  const applied = Promise.withResolvers<void>();
  const page = await stage.open({
    answers: trackerAnswers({
      'tracker:update-preview': (payload) => {
        assert.deepEqual(payload, { preview: true });
        return { ...UPDATE, phase: 'ready', availableVersion: '1.0.0-rc.1', preview: true };
      },
      'tracker:update-apply': () => {
        applied.resolve();
        return true;
      },
    }),
  });
  await lineReads(page, 'novlet 0.9.0');
  await click(page, '.rail-update-line');
  await click(page, SWITCH);
  await page.appears('.rail-update-card:not([hidden])');
  await click(page, '.rail-update-card button');
  await applied.promise;
});

test('a low window keeps the privacy sentence beside an update that waits', async () => {
  const page = await stage.open({ answers: trackerAnswers(), size: { width: 1000, height: 700 } });
  await lineReads(page, 'novlet 0.9.0');
  push(page, { phase: 'ready', availableVersion: '0.9.1' });
  await page.appears('.rail-update-card:not([hidden])');
  assert.ok(await page.run(() => document.querySelector('.rec-privacy > span')?.checkVisibility()));
});

test('old copies go to the trash one by one, and a failure stops at its copy', async () => {
  let copies = ['/a/Novlet.app', '/b/Novlet.app', '/c/Novlet.app'];
  const tried: string[] = [];
  const page = await stage.open({
    answers: trackerAnswers({
      'tracker:legacy-copies': { copies, error: '' },
      'tracker:legacy-copy-trash': (payload) => {
        const { path } = payload as { path: string };
        if (tried.push(path[1] ?? '') === 2) return { copies, error: 'gesperrt' };
        copies = copies.filter((copy) => copy !== path);
        return { copies, error: '' };
      },
    }),
  });
  await page.appears('.page > #legacy-banner + main');
  await click(page, '#legacy-banner .btn-primary');
  await page.appears('#legacy-banner .consent-error:not([hidden])');
  assert.equal(await page.run(() => document.querySelectorAll('.legacy-paths li').length), 2);
  await click(page, '#legacy-banner .btn-primary');
  await page.until(() => document.getElementById('legacy-banner') === null);
  assert.deepEqual(tried, ['a', 'b', 'b', 'c']);
});
