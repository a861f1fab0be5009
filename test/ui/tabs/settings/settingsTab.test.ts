import assert from 'node:assert/strict';
import { after, afterEach, test } from 'node:test';
import type { ShortcutStatus } from '../../../../src/shared/bridge/trackerApi.js';
import { PageStage, type StagedPage } from '../../../support/pages.js';
import { LOCALES, trackerAnswers } from '../../../support/trackerAnswers.js';
import { focusedKey, press, textOf } from '../../pairingPage.js';
import { barText, click, enter, openSettings, SavedSettings, save, showSection } from '../../settingsPage.js';

const BREAK = 'userActive.idleThresholdSec';
const PIN = { byContext: { web: { colour: 'w3', label: 'Web' } } };

const stage = new PageStage();
after(() => stage.close());
let page: StagedPage;
let saved: SavedSettings;
afterEach(() => assert.deepEqual(page.problems, []));

async function open(section: string, stored = {}, different: Parameters<typeof trackerAnswers>[0] = {}) {
  saved = new SavedSettings(stored);
  page = await stage.open({ answers: trackerAnswers({ ...saved.answers, ...different }) });
  await openSettings(page, section);
}

const control = (key: string) => `[data-focus="${key}"]`;
const valueIn = (key: string) => page.run((at) => document.querySelector<HTMLInputElement>(at)?.value, control(key));
const marked = (kind: string) =>
  page.run(
    (wanted) =>
      [...document.querySelectorAll<HTMLElement>(`.nav-item:has(.${wanted})`)].map((at) => at.dataset['section']),
    kind,
  );

/** Types into the focused field without leaving it. */
const type = (text: string) => page.run((typed) => document.execCommand('insertText', false, typed), text);

function holdSave(): () => void {
  let release = () => {};
  saved.delay = new Promise<void>((resolve) => {
    release = resolve;
  });
  return release;
}

test('an edit outlives another area and a colour pinned there, until it is discarded', async () => {
  await open('presence');
  await enter(page, BREAK, '7');
  await click(page, '#tabbutton-koppeln');
  await page.appears('#tabbutton-einstellungen.has-unsaved');
  saved.config = { ...saved.config, colours: PIN };
  await click(page, '#tabbutton-einstellungen');
  await page.until(() => document.querySelector('[data-section="g:colours"]')?.textContent?.includes('1 festgelegt'));
  assert.equal(await valueIn(BREAK), '7');
  assert.deepEqual(await marked('is-changed'), ['presence']);

  await click(page, control('discard'));
  await page.appears('#tabbutton-einstellungen:not(.has-unsaved)');
  assert.equal(await valueIn(BREAK), '5');
  assert.equal(await focusedKey(page), 'save');
});

test('fractions take a comma, and a value that nobody edited is saved as it was', async () => {
  await open('presence', { userActive: { idleThresholdSec: 100 } });
  assert.equal(await valueIn(BREAK), '1,67');
  assert.equal(await save(page), 'Gespeichert.');
  assert.equal(saved.config.userActive.idleThresholdSec, 100);
  await enter(page, BREAK, '7,5');
  assert.equal(await save(page), 'Gespeichert. Die betroffenen Quellen wurden neu gestartet.');
  assert.equal(saved.config.userActive.idleThresholdSec, 450);
  await enter(page, BREAK, 'zehn');
  assert.match(await save(page), /Eingabe\)“: Bitte eine Zahl von 0,5 bis 120 eingeben\.$/);
  assert.equal(await valueIn(BREAK), 'zehn');
});

test('a typed number is saved as it was meant, or refused where it stands', async () => {
  const locale = { ...LOCALES.de, formatLocale: 'de-DE' };
  await open('g:general', { files: { includeFolders: ['/a'] } }, { 'tracker:locale': locale });
  const saveTyped = async (key: string, text: string) => {
    await click(page, control(key));
    await page.run(() => document.execCommand('selectAll'));
    await type(text);
    return save(page);
  };
  await saveTyped('retentionDays', '1.000');
  assert.equal(saved.config.retentionDays, 1000);
  assert.match(await saveTyped('retentionDays', '7,5'), /Bitte eine ganze Zahl von 1 bis 3\.650 eingeben\.$/);
  assert.equal(await valueIn('retentionDays'), '7,5');
  await saveTyped('retentionDays', '31');
  await click(page, control('retentionDays'));
  await page.window.check.key('Down');
  await showSection(page, 'codex');
  await saveTyped('codex-amount', '1.200');
  assert.deepEqual([saved.config.retentionDays, saved.config.usage.subscriptions[0]?.monthlyUsd], [30, 1200]);
  await showSection(page, 'files');
  assert.match(await saveTyped('files.includeFolders-0-level', '0,2'), /nur ganze Zahlen von 0 bis 4\.$/);
});

test('a refused save opens the first field, marks every area, and leads back to it', async () => {
  await open('presence');
  await enter(page, 'userActive.pollSec', '');
  await showSection(page, 'git');
  await enter(page, 'git.maxDepth', '0');
  assert.equal(await save(page), 'Nichts gespeichert: 2 Werte passen nicht, zuerst „Eingaben prüfen alle (Sekunden)“.');
  assert.equal(await focusedKey(page), 'userActive.pollSec');
  assert.equal(
    await textOf(page, '[aria-invalid="true"] ~ .field-error'),
    'Bitte eine ganze Zahl von 1 bis 60 eingeben.',
  );
  assert.deepEqual(await marked('is-issue'), ['presence', 'git']);

  await showSection(page, 'wifi');
  assert.equal(await textOf(page, '.settings-bar .btn-link'), 'Anzeigen');
  await press(page, 'go-to-issue');
  assert.equal(await focusedKey(page), 'userActive.pollSec');
});

test('what is typed while a save runs stays, with focus and caret, and so does a colour pinned meanwhile', async () => {
  await open('git');
  await enter(page, 'git.maxDepth', '2');
  const release = holdSave();
  await click(page, control('save'));
  await click(page, '#tabbutton-koppeln');
  saved.config = { ...saved.config, colours: PIN };
  await click(page, '#tabbutton-einstellungen');
  await showSection(page, 'presence');
  await click(page, control(BREAK));
  await page.run(() => document.execCommand('selectAll'));
  await type('7,');
  release();
  await page.until(() => document.querySelector('[data-section="g:colours"]')?.textContent?.includes('1 festgelegt'));
  assert.match(await barText(page), /^Eine nicht gespeicherte Änderung: Anwesenheit/);
  await type('5');
  await save(page);
  const { userActive, git, colours } = saved.config;
  assert.deepEqual([userActive.idleThresholdSec, git.maxDepth, colours], [450, 2, PIN]);
});

test('a saved language reloads the page into its card, but never over unsaved edits', async () => {
  await open('g:appearance', {}, { 'tracker:locale': () => LOCALES[saved.config.ui.language === 'en' ? 'en' : 'de'] });
  await enter(page, 'ui.language', 'en');
  const release = holdSave();
  await click(page, control('save'));
  await showSection(page, 'presence');
  await enter(page, BREAK, '9');
  release();
  await page.appears('.settings-bar .btn-primary:enabled');
  await click(page, control('save'));
  await page.until(() => document.querySelector('html[lang="en"] [data-settings="appearance"]') !== null);
  assert.equal(saved.config.userActive.idleThresholdSec, 540);
});

test('a regional format that the browser does not know is no reason to reload after a save', async () => {
  await open('presence', {}, { 'tracker:locale': { ...LOCALES.de, formatLocale: 'zz-ZZ' } });
  await enter(page, BREAK, '9');
  await save(page);
  // Answers come in order, so the area has had its own by now.
  await page.run(() => tracker.getLocale());
  assert.match(await barText(page), /^Gespeichert/);
});

test('a first load that fails says why and can be tried again', async () => {
  let isBroken = true;
  saved = new SavedSettings();
  const read = () => (isBroken ? Promise.reject(new Error('no answer')) : saved.config);
  page = await stage.open({ answers: trackerAnswers({ 'tracker:config-get': read }) });
  await page.appears('.tab.is-active');
  await click(page, '#tabbutton-einstellungen');
  await page.appears('#panel-einstellungen > .banner.is-error');
  isBroken = false;
  await click(page, '#panel-einstellungen .btn');
  await page.appears('.settings-nav');
  assert.equal(await barText(page), 'Alles gespeichert.');
});

test('the picker shows the areas of a host, and all areas fit the window', async () => {
  await open('presence', { remote: { hosts: [{ id: 'box', sshAlias: 'box', label: 'Box' }] } });
  assert.ok(
    await page.run(() =>
      [...document.querySelectorAll('.settings-nav')].every((at) => at.scrollHeight <= at.clientHeight),
    ),
  );
  await click(page, '.machine-current');
  assert.equal(await focusedKey(page), 'machine-local');
  await click(page, '.machine-option[data-machine="box"]');
  await page.appears('.machine-pop[hidden]');
  assert.equal(await textOf(page, '.machine-current .machine-name'), 'Box');
  assert.equal(await textOf(page, '[aria-current="true"] .nav-name'), 'Verbindung');
  await showSection(page, 'g:privacy');
  await page.appears('.nav-item[data-section="sessions"]');
});

test('a rule moves its value between kinds and keeps its further conditions; a chip adds a rule once', async () => {
  const exclusions = [
    { match: { name: 'mail', titleRegex: 'Privat' }, mode: 'drop', label: 'Private browsing window' },
  ];
  const today = ['Mail', 'code'].map((name) => ({ name, segments: 1, totalMs: 60_000, redacted: false }));
  await open('windows', { windows: { exclusions } }, { 'tracker:process-names': today });
  assert.equal(await valueIn('rule-0-label'), 'Privates Browserfenster');
  assert.equal(await textOf(page, control('rule-0-kind')), 'ProgrammProgrammpfad (Muster)');
  await press(page, 'chip-Mail');
  await enter(page, 'rule-0-kind', 'pathGlob');
  await press(page, 'add-rule');
  await press(page, 'chip-code');
  await press(page, 'chip-code');
  assert.equal(await save(page), 'Nichts gespeichert. „Regel 2: Wert“: Darf nicht leer sein.');
  await press(page, 'rule-1-remove');
  assert.equal(await textOf(page, '.rules .field-error'), undefined);
  await save(page);
  assert.deepEqual(saved.config.windows.exclusions, [
    { ...exclusions[0], match: { pathGlob: 'mail', titleRegex: 'Privat' } },
    { match: { name: 'code' }, mode: 'redact', label: 'aus dem heutigen Tag: code' },
  ]);
});

test('a level follows its folder, and folders picked while a save ends are not lost', async () => {
  let pick = (_: string[]) => {};
  const picked = new Promise<string[]>((resolve) => {
    pick = resolve;
  });
  const files = { includeFolders: ['/a', '/b.x', '/b.x'], folderLevels: { '/a': 2, '/b.x': 1 } };
  await open('files', { files }, { 'tracker:pick-folder': () => picked });
  await enter(page, 'files.includeFolders-0', ' /c ');
  await press(page, 'files.includeFolders-2-remove');
  await enter(page, 'files.includeFolders-1-level', '5');
  assert.equal(await save(page), 'Nichts gespeichert. „Ebene von /b.x“: Ebene: nur ganze Zahlen von 0 bis 4.');
  await enter(page, 'files.includeFolders-1-level', '1');
  await press(page, 'files.includeFolders-add');
  await save(page);
  pick(['/c', '/d']);
  await page.appears(control('files.includeFolders-2'));
  await save(page);
  assert.deepEqual(saved.config.files.includeFolders, ['/c', '/b.x', '/d']);
  assert.deepEqual(saved.config.files.folderLevels, { '/c': 2, '/b.x': 1 });
});

test('where no dialog for folders opens, the bar says so and the path can be typed', async () => {
  await open('git', {}, { 'tracker:pick-folder': () => Promise.reject(new Error('Kein Dialog.')) });
  await press(page, 'git.roots-add');
  await page.appears(control('git.roots-0'));
  assert.equal(await focusedKey(page), 'git.roots-0');
  assert.match(await barText(page), /Kein Dialog\./);
  await enter(page, 'git.roots-0', '/work');
  await save(page);
  assert.deepEqual(saved.config.git.roots, ['/work']);
});

test('a card edits the first subscription of its agent alone, and an unreadable price is refused', async () => {
  const second = { agent: 'codex', label: 'Team', monthlyUsd: 30 };
  await open('codex', { usage: { subscriptions: [{ agent: 'codex', label: 'Plus', monthlyUsd: 20 }, second] } });
  await enter(page, 'codex-amount', '20 €');
  assert.match(await save(page), /^Nichts gespeichert\. „Abo \(€ pro Monat\)“: Bitte eine Zahl von 0 bis/);
  await enter(page, 'codex-amount', '');
  await enter(page, 'codex-subscription', ' Pro ');
  await enter(page, 'codex-amount', '19,99');
  assert.equal(await save(page), 'Gespeichert.');
  assert.deepEqual(saved.config.usage.subscriptions, [{ agent: 'codex', label: 'Pro', monthlyUsd: 19.99 }, second]);
  await enter(page, 'codex-amount', '');
  await save(page);
  assert.deepEqual(saved.config.usage.subscriptions, [second]);
});

test('the capture field takes only a usable combination and lets Tab pass', async () => {
  await open('g:notes');
  await click(page, '.shortcut-capture');
  const passes = (key: KeyboardEventInit) =>
    page.run(
      (init) => document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { ...init, cancelable: true })),
      key,
    );
  assert.equal(await passes({ key: 'Tab', code: 'Tab' }), true);
  assert.equal(await passes({ key: 'N', code: 'KeyN', shiftKey: true }), false);
  assert.equal(await barText(page), 'Alles gespeichert.');
  await passes({ key: 'j', code: 'KeyJ', ctrlKey: true, shiftKey: true });
  assert.equal(await valueIn('notes.shortcut'), 'Strg+Umschalt+J');
  await save(page);
  assert.equal(saved.config.notes.shortcut, 'CommandOrControl+Shift+J');
});

test('keys that the desktop has yet to grant are told as such, until it has', async () => {
  let state: ShortcutStatus['state'] = 'ungranted';
  await open('g:notes', {}, { 'tracker:note-shortcut': () => ({ accelerator: 'Alt+N', state }) });
  const told = (text: string) =>
    page.until((wanted) => document.querySelector('#notes-shortcut-hint')?.textContent?.includes(wanted), text);
  await told('Alt+N hat dein Desktop noch nicht freigegeben.');
  state = 'registered';
  await told('Alt+N öffnet das Notizfenster.');
});

test('consent and autostart act at once, and go back when they fail', async () => {
  let isBroken = true;
  await open(
    'g:general',
    {},
    {
      'tracker:autostart-set': () => Promise.reject(new Error('read-only')),
      'tracker:telemetry-consent': () =>
        isBroken ? { ok: false, message: 'disk full' } : { ok: true, value: { enabled: true, asked: true } },
    },
  );
  await click(page, control('autostart'));
  await page.appears('.settings-bar-status.is-error');
  await page.appears(`${control('autostart')}:checked`);

  await showSection(page, 'g:privacy');
  await click(page, control('telemetry'));
  await page.appears(`${control('telemetry')}:enabled:not(:checked)`);
  assert.equal(await barText(page), 'disk full');
  isBroken = false;
  await click(page, control('telemetry'));
  await page.appears(`${control('telemetry')}:enabled:checked`);
  assert.equal(await barText(page), 'Alles gespeichert.');
});

test('technical details that were opened are open on the next card, until they are folded', async () => {
  await open('presence');
  const toggle = () =>
    page.run(async () => {
      const block = document.querySelector('.settings-detail .tech-notes');
      await new Promise((resolve) => {
        block?.addEventListener('toggle', () => setTimeout(resolve));
        block?.querySelector('summary')?.click();
      });
    });
  await toggle();
  await showSection(page, 'mic');
  assert.match((await textOf(page, '.tech-notes[open]')) ?? '', /audio\.capture:<SHA-1 der Anwendung>/);
  await toggle();
  await showSection(page, 'git');
  await page.appears('.tech-notes:not([open])');
});
