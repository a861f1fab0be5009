import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  looksLikeBrowserMeeting,
  meetingFamily,
  nameOfTitle,
  slackChat,
} from '../../../src/shared/attribution/callNames.js';

test('a meeting application is recognised by its product, its executable and its package', () => {
  const cases: [Parameters<typeof meetingFamily>, string][] = [
    [['MSTeams', '', 'MSTeams_8wekyb3d8bbwe'], 'teams'],
    [['Microsoft Teams', 'C:\\x\\ms-teams.exe'], 'teams'],
    [['91750D7E.Slack', '', '91750D7E.Slack_8she8kybcnzg4'], 'slack'],
    [['Zoom.exe'], 'zoom'],
    [['x', '', 'ZoomVideoCommunications.Zoom_abcdefghijk12'], 'zoom'],
    [['x', '', 'Acme.Zoom.Teams_abcdefghijk12'], 'teams'],
    [['TeamSpeak'], ''],
    [['chrome'], ''],
  ];
  for (const [names, family] of cases) assert.equal(meetingFamily(...names), family, names.join());
});

test('a window names its call unless its title is a chat, a view or a placeholder', () => {
  const cases: [process: string, title: string, name: string, huddle?: true][] = [
    ['ms-teams', 'Weekly | Microsoft Teams', 'Weekly'],
    ['ms-teams', 'Chat | Microsoft Teams', ''],
    ['zoom', 'Weekly - Zoom', 'Weekly'],
    ['zoom', 'Zoom Meeting', ''],
    ['zoom', 'Zoom', ''],
    ['zoom', 'Sprint | Review – Zoom', 'Sprint - Review'],
    ['zoom', 'Call - Zoom - Slack - Zoom - Slack - Zoom', 'Call - Zoom'],
    ['chrome', 'Weekly - Zoom - Google Chrome', 'Weekly'],
    ['chrome', '#ops zoom - Google Chrome', ''],
    ['slack', 'Huddle in #ops - Acme - Slack', '#ops', true],
    ['slack', 'Huddle mit Support - Acme - Slack', 'Support', true],
    ['slack', 'Huddle: ops (Channel) - Acme - Slack', '#ops', true],
    ['slack', 'Huddles - Acme - Slack', ''],
    ['slack', 'ops (Channel) - Acme - Slack', ''],
    ['slack', 'Weekly - Slack', 'Weekly'],
    ['slack', 'Transparent Window', ''],
  ];
  for (const [process, title, name, huddle = false] of cases) {
    assert.deepEqual(nameOfTitle(process, title), { name, huddle }, title);
  }
});

test('the conversation of a Slack window is told from the views of the application', () => {
  const cases: [string, string | undefined, boolean?][] = [
    ['ops (Channel) - Acme - Slack', '#ops'],
    ['Support (Group DM) - Acme - Slack', 'Support'],
    ['Plans (2026) - Acme - Slack', 'Plans (2026)'],
    ['#ops - Acme - Slack 🎤', '#ops', true],
    ['@helpdesk', 'helpdesk'],
    ['Suche - Acme - Slack', undefined],
    ['#', undefined],
    ['Weekly - Slack', undefined],
  ];
  for (const [title, name, marked = false] of cases) {
    assert.deepEqual(slackChat(title), name === undefined ? null : { name, marked }, title);
  }
});

test('a browser tab is a meeting when it names a product', () => {
  for (const title of ['Meet - abc-defg-hij', 'Googlemeeting', 'msteams']) assert.ok(looksLikeBrowserMeeting(title));
  for (const title of ['Zoomed in', 'meeting notes']) assert.ok(!looksLikeBrowserMeeting(title));
});
