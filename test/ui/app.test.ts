import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { UiStatus } from '../../src/shared/bridge/status.js';
import { SHUTTING_DOWN_MARKER } from '../../src/shared/model/shuttingDown.js';
import { PageStage, type StagedPage } from '../support/pages.js';
import { BOOTSTRAP, LOCALES, STATUS, trackerAnswers } from '../support/trackerAnswers.js';

const stage = new PageStage();
after(() => stage.close());

const shownArea = (page: StagedPage) => page.until(() => document.querySelector('.tab.is-active')?.id.split('-')[1]);

test('the window speaks the language of the user and opens on the day view', async () => {
  const page = await stage.open({ answers: trackerAnswers({ 'tracker:locale': LOCALES.en }) });
  assert.equal(await shownArea(page), 'heute');
  const texts = await page.run(() => ({
    lang: document.documentElement.lang,
    tabs: [...document.querySelectorAll('.tab-label')].map(({ textContent }) => textContent),
    areas: document.querySelector('.tabs')?.ariaLabel,
    heading: document.getElementById('page-title')?.textContent,
    visiblePanels: [...document.querySelectorAll<HTMLElement>('.tabpanel')].filter((panel) => panel.offsetHeight > 0)
      .length,
  }));
  assert.deepEqual(texts, {
    lang: 'en',
    tabs: ['Day view', 'Agents', 'Insights', 'Settings', 'Pairing', 'Data'],
    areas: 'Areas',
    heading: 'Day view',
    visiblePanels: 1,
  });
});

test('a reload goes to its target once, a start to the last area, and a wish from outside comes before both', async () => {
  const page = await stage.open({ answers: trackerAnswers() });
  await shownArea(page);
  await page.run(async () => {
    const { reloadInto } = await import('../../src/ui/shared/reloadTarget.js');
    localStorage.setItem('novlet.lastTab', 'daten');
    reloadInto({ tab: 'einstellungen', section: 'g:appearance' });
  });
  await page.until(() => document.querySelector('#tabbutton-einstellungen.is-active'));
  await page.run(() => {
    localStorage.setItem('novlet.lastTab', 'daten');
    location.reload();
  });
  await page.until(() => document.querySelector('#tabbutton-daten.is-active'));

  const next = await stage.open({ answers: trackerAnswers() });
  next.window.push('tracker:select-tab', 'agenten');
  await next.until(() => document.querySelector('#tabbutton-agenten.is-active'));
  next.window.push('tracker:select-tab', 'nowhere');
  assert.equal(await shownArea(next), 'agenten');
  await next.run(() => localStorage.clear());
});

test('the recording card says what the tracker does, and news alone touch the page', async () => {
  const page = await stage.open({ answers: trackerAnswers() });
  await shownArea(page);
  const error = (collector: string) => ({ collector, code: 'read_failed', beginMs: 0 });
  const cases: readonly [Partial<UiStatus>, string][] = [
    [{}, 'Zeichnet auf||pause'],
    [{ recording: false }, 'Gestoppt||pause'],
    [{ paused: true, recording: false }, 'Pausiert|bis Fortsetzen|resume'],
    [{ errors: [error('git')] }, 'Fehler|Git|pause'],
    [{ errors: [error('git'), error('claude'), error('codex')], paused: true }, 'Fehler|Git (+2)|resume'],
  ];
  for (const [status, card] of cases) {
    page.window.push('tracker:status-changed', { ...STATUS, ...status });
    await page.until((expected) => {
      const text = (id: string) => document.getElementById(id)?.textContent;
      const action = document.getElementById('pausebar')?.hidden ? 'resume' : 'pause';
      return `${text('status-text')}|${text('status-detail')}|${action}` === expected;
    }, card);
  }

  await page.run(() => {
    const seen = { mutations: 0 };
    Object.assign(globalThis, { seen });
    new MutationObserver((records) => {
      seen.mutations += records.length;
    }).observe(document, { subtree: true, childList: true, attributes: true, characterData: true });
  });
  const last = { ...STATUS, ...cases.at(-1)?.[0] };
  for (let push = 0; push < 100; push += 1) page.window.push('tracker:status-changed', { ...last, nowMs: push });
  assert.equal(await page.run(() => (globalThis as unknown as { seen: { mutations: number } }).seen.mutations), 0);
});

test('the question about usage data stays until its answer is saved', async () => {
  const payloads: unknown[] = [];
  const page = await stage.open({
    answers: trackerAnswers({
      'tracker:bootstrap': {
        ...BOOTSTRAP,
        config: { ...BOOTSTRAP.config, telemetry: { enabled: false, asked: false } },
      },
      'tracker:telemetry-consent': (payload) => {
        payloads.push(payload);
        if (payloads.length === 1) return { ok: false, message: 'Die Platte ist voll.' };
        return { ok: true, value: { enabled: false, asked: true } };
      },
    }),
  });
  const decline = () => page.until(() => document.querySelector<HTMLElement>('[data-consent="no"]:enabled'));
  await decline();
  await page.run(() => document.querySelector<HTMLElement>('[data-consent="no"]')?.click());
  assert.equal(
    await page.until(() => document.querySelector<HTMLElement>('.consent-error:not([hidden])')?.textContent),
    'Die Platte ist voll.',
  );
  await decline();
  await page.run(() => document.querySelector<HTMLElement>('[data-consent="no"]')?.click());
  await page.until(() => !document.getElementById('consent-banner'));
  assert.deepEqual(payloads, [{ enabled: false }, { enabled: false }]);
});

test('a window that cannot start says why', async () => {
  const cases = [
    { refusal: 'no store', text: 'Das Fenster konnte nicht starten: no store' },
    { refusal: `Ende. ${SHUTTING_DOWN_MARKER}`, text: 'Das Fenster konnte nicht starten: Novlet wird beendet.' },
  ];
  for (const { refusal, text } of cases) {
    const refuse = () => {
      throw new Error(refusal);
    };
    const page = await stage.open({ answers: trackerAnswers({ 'tracker:bootstrap': refuse }) });
    assert.equal(await page.until(() => document.querySelector('.page-fatal > span')?.textContent), text);
  }
});

test('a window that is hidden while it starts is hidden for its first area', async () => {
  let start = () => {};
  const started = new Promise<void>((resolve) => {
    start = resolve;
  });
  const page = await stage.open({
    answers: trackerAnswers({ 'tracker:bootstrap': () => started.then(() => BOOTSTRAP) }),
  });
  page.window.push('tracker:window-visibility', false);
  start();
  await shownArea(page);
  assert.equal(await page.run(() => document.body.classList.contains('is-window-hidden')), true);
});

test('a page runs no foreign script, takes no inline style and reaches no network', async () => {
  const page = await stage.open({ answers: trackerAnswers() });
  await shownArea(page);
  const outcome = await page.run(async () => {
    const script = document.createElement('script');
    script.textContent = 'globalThis.isBroken = true';
    const styled = document.createElement('p');
    styled.setAttribute('style', 'color: rgb(1, 2, 3)');
    styled.style.left = '7px';
    document.body.append(script, styled);
    const refused = await fetch('http://127.0.0.1:41337/api/v1/info').then(
      () => false,
      () => true,
    );
    return { ran: 'isBroken' in globalThis, colour: getComputedStyle(styled).color, left: styled.style.left, refused };
  });
  assert.equal(outcome.ran, false);
  assert.notEqual(outcome.colour, 'rgb(1, 2, 3)');
  assert.equal(outcome.left, '7px');
  assert.equal(outcome.refused, true);
});
