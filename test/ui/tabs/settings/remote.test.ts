import assert from 'node:assert/strict';
import { after, afterEach, test } from 'node:test';
import { later } from '../../../core/runtime/machine.js';
import { PageStage, type StagedPage } from '../../../support/pages.js';
import { focusedKey } from '../../pairingPage.js';
import { listingAnswer, openHost, pressButton, remoteAnswers, testAnswer } from '../../remotePage.js';
import { barText, click, enter, SavedSettings, save, showSection } from '../../settingsPage.js';

const BOX = { id: 'box', sshAlias: 'box', label: 'Box' };
const ROOTS = 'remote.hosts.0.git.roots';

const stage = new PageStage();
after(() => stage.close());
let page: StagedPage;
let saved: SavedSettings;
afterEach(() => assert.deepEqual(page.problems, []));

async function open(section: string, host = {}, different: Parameters<typeof remoteAnswers>[1] = {}) {
  saved = new SavedSettings({ remote: { hosts: [{ ...BOX, ...host }] } });
  page = await stage.open({ answers: remoteAnswers(saved, different) });
  await openHost(page, 'box', section);
}

const shows = (selector: string, text: string) =>
  page.until(
    (at, wanted) => [...document.querySelectorAll(at)].some((each) => each.textContent === wanted),
    selector,
    text,
  );
const type = (text: string) => page.run((typed) => document.execCommand('insertText', false, typed), text);

/** Answers the next question; settles once it is gone. */
async function answer(question: string, agrees: boolean): Promise<void> {
  await page.until((start) => document.querySelector('dialog[open] p')?.textContent?.startsWith(start), question);
  await click(page, `dialog[open] .btn${agrees ? '.btn-primary' : ''}`);
}

async function addHost(typed: string): Promise<void> {
  await click(page, '.add-btn');
  await page.appears('option[value="nas"]');
  await page.until(() => document.querySelector('.card-lead')?.textContent?.includes('Eintrag in ~/.ssh/config,'));
  await enter(page, 'remote-add.alias', 'nas');
  await enter(page, 'remote-add.free', typed);
  await pressButton(page, 'remote-add');
  await page.appears('.remote-conn');
}

test('a new host is tested at once, and an answer that comes after its save costs nobody their typing', async () => {
  const slow = later();
  await open('connection', {}, { 'remote:test': () => slow.promise.then(testAnswer) });
  await addHost('mara@lab');
  await shows('.remote-conn-state', 'noch nicht gespeichert');
  await shows('.remote-conn .btn:disabled', 'wird getestet…');
  assert.match(await barText(page), /mara@lab \(neu\)/);
  await save(page);
  await shows('.remote-conn-state', 'verbunden · 7 Repos');
  await shows('.nav-summary', 'verbunden · ssh mara@lab');

  await enter(page, 'remote.hosts.1.label', '');
  await pressButton(page, 'remote.hosts.1.label');
  await type('La');
  slow.resolve();
  await page.appears('.remote-checklist .is-error');
  await type('bor');
  await save(page);
  const { label, git } = saved.config.remote.hosts[1] ?? assert.fail();
  assert.deepEqual([label, git.authorEmails], ['Labor', ['mara@beispiel.example']]);
});

test('a host that is only in the form goes with one question, a saved one at once and also without a status', async () => {
  await open('connection', {}, { 'remote:status': [] });
  await addHost('lab');
  await pressButton(page, 'remote-remove');
  await answer('Rechner „lab“ entfernen?', true);
  await shows('.settings-bar-text', 'Alles gespeichert.');

  await addHost('lab');
  const saving = later();
  saved.delay = saving.promise;
  await click(page, '.settings-bar .btn-primary');
  await pressButton(page, 'remote-remove');
  await answer('Rechner', true);
  saving.resolve();
  await page.until(() => document.querySelector('dialog[open]')?.textContent?.includes('Sicherungen'));
  await answer('Auch die', true);
  await shows('.settings-bar-text', '„lab“ entfernt, 12 Signale gelöscht.');

  await click(page, '.machine-option[data-machine="box"]');
  await pressButton(page, 'remote-remove');
  await answer('Rechner', true);
  await answer('Auch die', false);
  await shows('.settings-bar-text', '„Box“ entfernt, die Signale bleiben erhalten.');
  assert.deepEqual(saved.config.remote.hosts, []);
});

test('roots are suggested, typed and checked in place', async () => {
  await open('git');
  await pressButton(page, 'remote-suggest');
  await page.appears('.chips');
  assert.equal(await page.run(() => document.querySelectorAll('.remote-suggestions .chip').length), 12);
  await pressButton(page, 'suggestion-~/src');
  await page.appears('.chip:disabled');
  await shows('.remote-root-check', 'existiert, 7 Repos gefunden');
  await pressButton(page, `${ROOTS}-add`);
  await type('none');
  await shows('.remote-root-check.is-error', 'existiert nicht');
  assert.equal(await focusedKey(page), `${ROOTS}-1`);
  await pressButton(page, `${ROOTS}-0-remove`);
  await save(page);
  assert.deepEqual(saved.config.remote.hosts[0]?.git.roots, ['~/none']);
});

test('the browser starts at home for a folder that is not there, and writes only where there is still a place', async () => {
  const slow = later();
  const listDir = (payload: unknown) => slow.promise.then(() => listingAnswer(payload));
  await open(
    'git',
    { git: { roots: ['~/a', '~/none'] }, claude: { projectsDir: '~/.claude' } },
    { 'remote:listDir': listDir },
  );
  await pressButton(page, 'browse-root-1');
  await pressButton(page, `${ROOTS}-1-remove`);
  slow.resolve();
  await shows('.remote-browser strong', '~');
  await pressButton(page, 'browser-choose');

  await showSection(page, 'claude');
  await pressButton(page, 'browse-claude');
  await page.appears('.remote-browser-list');
  await pressButton(page, 'browser-to-~/.claude/projects');
  await shows('.remote-browser strong', '~/.claude/projects');
  await pressButton(page, 'browser-choose');
  assert.equal(await focusedKey(page), 'browse-claude');
  await save(page);
  const { git, claude } = saved.config.remote.hosts[0] ?? assert.fail();
  assert.deepEqual([git.roots, claude.projectsDir], [['~/a'], null]);
});

test('a refused name is told at its field, not the failure of a test above it', async () => {
  await open('connection', {}, { 'remote:test': { ok: false, message: 'Kein Weg.' } });
  await pressButton(page, 'remote-test');
  await shows('.remote-test .field-error', 'Kein Weg.');
  await enter(page, 'remote.hosts.0.label', ' ');
  assert.match(await save(page), /^Nichts gespeichert\. „Anzeigename“/);
});

test('the status is asked for only while somebody can see it', async () => {
  await open('connection');
  const timers = await page.run(async (module) => {
    const { RemoteHostsCard } = await import(module);
    const running = new Set<number>();
    const { setInterval, clearInterval } = window;
    const start = (run: () => void, ms: number) => {
      const id = setInterval(run, ms);
      running.add(id);
      return id;
    };
    Object.assign(window, {
      setInterval: start,
      clearInterval: (id: number) => running.delete(id) && clearInterval(id),
    });
    const cards = new RemoteHostsCard({});
    const steps = [
      () => cards.activate(),
      () => cards.activate(),
      () => cards.setWindowHidden(true),
      () => cards.setWindowHidden(false),
      () => cards.deactivate(),
    ];
    return steps.map((step) => {
      step();
      return running.size;
    });
  }, '/src/ui/tabs/settings/remote/remoteHostsCard.js');
  assert.deepEqual(timers, [1, 1, 0, 1, 0]);
});
