import assert from 'node:assert/strict';
import { test } from 'node:test';
import { appFamily, appNameWords, packagedNames } from '../../../src/shared/attribution/appFamily.js';
import { deriveContext } from '../../../src/shared/attribution/windowContext.js';
import { stripAppSuffix, workspaceNameFromTitle } from '../../../src/shared/attribution/windowTitles.js';

test('an application is recognised by every form of its name', () => {
  const cases: [Parameters<typeof appFamily>, string][] = [
    [['Microsoft Visual Studio'], 'vs'],
    [['Some build', 'C:\\VS\\devenv.EXE'], 'vs'],
    [['MSTeams', '', 'MSTeams_8wekyb3d8bbwe'], 'teams'],
    [['', '', 'Acme.Teams_8wekyb3d8bbwe'], 'teams'],
    [['', '', 'Microsoft.TeamsPreview_8wekyb3d8bbwe'], 'other'],
    [['TeamSpeak'], 'other'],
  ];
  for (const [names, family] of cases) assert.equal(appFamily(...names), family, names.join());
  assert.deepEqual(packagedNames('MSTeams', 'MSTeams_8wekyb3d8bbwe'), ['msteams']);
  assert.deepEqual(packagedNames('MicrosoftTeams_8wekyb3d8bbwe'), ['microsoftteams']);
  assert.deepEqual(packagedNames('ms-teams'), []);
  assert.equal(appNameWords().length, 26);
});

test('a window is about the workspace, the meeting or the application that its title and process tell', () => {
  const cases: [process: string, title: string, key: string, label: string][] = [
    ['devenv', 'Acme.Billing - Microsoft Visual Studio', 'arbeitsbereich:acme.billing', 'Acme.Billing'],
    [
      'devenv',
      'Invoice.cs - Acme.Billing (Debugging) - Microsoft Visual Studio (Administrator)',
      'arbeitsbereich:acme.billing',
      'Acme.Billing',
    ],
    ['devenv', 'Microsoft Visual Studio', 'app:devenv', 'devenv'],
    ['Code', 'Program.cs - Visual Studio Code', 'app:code', 'Code'],
    ['Code', '● Program.cs - acme-web - Visual Studio Code', 'arbeitsbereich:acme-web', 'acme-web'],
    ['Code', 'Program.cs - acme-web - Visual Studio Code - Insiders', 'arbeitsbereich:acme-web', 'acme-web'],
    ['Code', 'Program.cs - acme-web - Code - OSS', 'app:code', 'Code'],
    ['ms-teams', 'Chat | Microsoft Teams', 'app:teams', 'Teams'],
    ['ms-teams', 'Calls | Microsoft Teams', 'app:teams', 'Teams'],
    ['ms-teams', 'Sprint review | Microsoft Teams', 'besprechung:sprint review', 'Besprechung: Sprint review'],
    [
      'ms-teams',
      'Meeting compact view | Sprint review | Acme | kim@example.com | Microsoft Teams',
      'besprechung:sprint review',
      'Besprechung: Sprint review',
    ],
    ['ms-teams', 'Chat | Acme | kim@example.com | Microsoft Teams', 'app:teams', 'Teams'],
    ['ms-teams', 'kim@example.com | Microsoft Teams', 'besprechung:kim@example.com', 'Besprechung: kim@example.com'],
    ['ms-teams', 'Teams-Anruf mit Kunde', 'besprechung', 'Besprechung'],
    ['olk', 'Inbox', 'mail', 'E-Mail'],
    ['firefox', 'News', 'web', 'Web'],
    ['Claude', 'Claude', 'app:claude', 'Claude'],
    ['Explorer.EXE', 'Downloads', 'app:explorer', 'Explorer.EXE'],
    [' ', 'x', 'app:', 'unbekannt'],
  ];
  for (const [process, title, key, label] of cases) {
    const context = deriveContext(process, title);
    assert.deepEqual([context.key, context.label], [key, label], title);
  }
  const agent = deriveContext('Claude', 'Claude', [], { agentWorkspace: ' acme-web ' });
  assert.equal(agent.key, 'arbeitsbereich:acme-web');
});

test('a known workspace in the title wins as a whole word, the longest first', () => {
  const known = [
    { name: 'Billing' },
    { name: 'Acme.Billing' },
    { name: '.config', label: 'Dotfiles' },
    { name: '+++' },
  ];
  const cases: [string, string][] = [
    ['Acme.Billing pull request', 'arbeitsbereich:acme.billing'],
    ['billing_api', 'arbeitsbereich:billing'],
    ['BillingService.cs', 'web'],
    ['billing2', 'web'],
    ['Überbilling', 'web'],
    ['edit .config now', 'arbeitsbereich:.config'],
    ['app.config', 'web'],
    ['what +++ says', 'arbeitsbereich:+++'],
  ];
  for (const [title, key] of cases) {
    assert.equal(deriveContext('chrome', `${title} - Google Chrome`, known).key, key, title);
  }
  assert.equal(deriveContext('chrome', '.config', known).label, 'Dotfiles');
});

test('a redacted window tells nothing, whatever its title', () => {
  const context = deriveContext('chrome', 'Acme.Billing', [{ name: 'Acme.Billing' }], { redacted: true });
  assert.deepEqual(context, { key: 'geschwaerzt', label: 'geschwärzt', kind: 'app' });
});

test('a long label is cut between characters, its key never', () => {
  const name = `${'x'.repeat(23)}🎉 and much more`;
  const { key, label } = deriveContext('ms-teams', `${name} | Microsoft Teams`);
  assert.equal(key, `besprechung:${name}`);
  assert.equal(label, `Besprechung: ${'x'.repeat(23)}…`);
});

test("a title loses the application's own name at its end only", () => {
  const cases: [string, string, string][] = [
    ['Program.cs - Acme.Web - Visual Studio Code', 'Code', 'Program.cs - Acme.Web'],
    ['Solution - Microsoft Visual Studio (Administrator)', 'devenv', 'Solution'],
    ['x | Microsoft Teams', 'ms-teams', 'x'],
    ['notes.txt - Notepad', 'notepad', 'notes.txt'],
    ['Acme.Web-Chrome', 'chrome', 'Acme.Web-Chrome'],
    ['Claude', 'claude', 'Claude'],
    ['Report - Outlook - Acme', 'outlook', 'Report - Outlook - Acme'],
    ['Doc (Running)', 'other', 'Doc (Running)'],
  ];
  for (const [title, process, expected] of cases) assert.equal(stripAppSuffix(title, process), expected, title);
});

test('a title of any length is read in one go', () => {
  const blanks = ' '.repeat(300_000);
  for (const filler of [blanks, `(${blanks}`, '() '.repeat(100_000), '- '.repeat(150_000), '● '.repeat(150_000)]) {
    const title = `x${filler}y - Acme - Visual Studio Code`;
    assert.equal(workspaceNameFromTitle('Code', title), 'Acme');
    assert.equal(deriveContext('Code', `${filler}x`, [{ name: 'Acme' }]).key, 'app:code');
    assert.equal(stripAppSuffix(`a${filler}b - Code`, 'Code'), `a${filler}b`);
  }
});
