import assert from 'node:assert/strict';
import { test } from 'node:test';
import { parseConfig } from '../../../../src/shared/config/schema.js';
import { describeBar } from '../../../../src/ui/tabs/settings/barStatus.js';
import { WorkingCopy } from '../../../../src/ui/tabs/settings/workingCopy.js';

const host = (id: string) => ({ id, sshAlias: id, label: id.toUpperCase() });
const withHosts = (...ids: string[]) => parseConfig({ remote: { hosts: ids.map(host) } });
const refusals = (...paths: string[]) => paths.map((path) => ({ path, message: `refused ${path}` }));

function barText(copy: WorkingCopy): string {
  return describeBar({ copy, isDirty: copy.isDirty, isSaving: false, message: null, shownIssue: null }).text;
}

test('a merge takes over what was saved elsewhere, but for the sections that the user edited', () => {
  const copy = new WorkingCopy(parseConfig({}));
  copy.config.userActive.pollSec = 9;
  const colours = { byContext: { web: { colour: 'w3', label: '' } } };
  copy.merge(parseConfig({ colours, userActive: { idleThresholdSec: 60 } }));
  assert.deepEqual(copy.config.colours, colours);
  assert.deepEqual(copy.config.userActive, { idleThresholdSec: 300, pollSec: 9 });
  assert.match(barText(copy), /^Eine nicht gespeicherte Änderung: Anwesenheit auf diesem Rechner\./);
});

test('keys in another order are no edit', () => {
  const copy = new WorkingCopy(parseConfig({ files: { folderLevels: { a: 1, b: 2 } } }));
  copy.config.files.folderLevels = { b: 2, a: 1 };
  assert.equal(barText(copy), 'Alles gespeichert.');
});

test('the bar names what is unsaved, machine by machine', () => {
  const copy = new WorkingCopy(withHosts('a'));
  const { config } = copy;
  config.usage.currency = 'USD';
  assert.match(barText(copy), /^Nicht gespeicherte Änderungen\. Speichern startet/);
  config.git.enabled = config.wifi.enabled = config.windows.enabled = false;
  config.remote.hosts[0]?.git.roots.push('~/src');
  config.remote.hosts.push(...withHosts('b').remote.hosts);
  config.retentionDays = 30;
  assert.match(
    barText(copy),
    /^6 nicht gespeicherte Änderungen: Fenster, WLAN und Git auf diesem Rechner, Git auf A, B \(neu\), Aufbewahrung und Start\./,
  );

  copy.takeSaved({ remote: withHosts().remote });
  copy.takeSaved({ telemetry: { enabled: true, asked: true } });
  assert.match(barText(copy), /^4 .*: Fenster, WLAN und Git auf diesem Rechner, Aufbewahrung und Start\./);
});

test('a refusal leads to the area of its value', () => {
  const copy = new WorkingCopy(withHosts('a', 'b'));
  for (const [path, place] of [
    ['microphone.pollIntervalMs', { machine: 'local', section: 'mic' }],
    ['retentionDays', { machine: 'local', section: 'g:general' }],
    ['remote.hosts.1.git.roots.0', { machine: 'b', section: 'git' }],
    ['remote.hosts.1.label', { machine: 'b', section: 'connection' }],
    ['remote.hosts.2.label', null],
    ['usage.subscriptions', null],
    ['', null],
  ] as const) {
    assert.deepEqual(copy.locate(path), place, path);
  }
  copy.issues = refusals('git.maxDepth', 'usage');
  assert.equal(barText(copy), 'Nichts gespeichert: 2 Werte passen nicht, zuerst in „Git“.');
  copy.issues = refusals('usage');
  assert.equal(barText(copy), 'Nichts gespeichert: refused usage');
});

test('refusals stay with their entries when one is removed from the list', () => {
  const copy = new WorkingCopy(parseConfig({}));
  copy.issues = refusals('windows.exclusions.0.match', 'windows.exclusions.2.mode', 'windows.exclusions.12.match');
  assert.equal(copy.issueFor('windows.exclusions.1'), undefined);
  copy.entryRemoved('windows.exclusions', 2);
  assert.deepEqual(
    copy.issues.map(({ path }) => path),
    ['windows.exclusions.0.match', 'windows.exclusions.11.match'],
  );
});
