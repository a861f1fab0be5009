import assert from 'node:assert/strict';
import { test } from 'node:test';
import { buildSshBlocks, sshTitle, sshTooltipFields } from '../../../src/ui/shared/sshSessions.js';
import { at } from '../../support/at.js';
import { signal } from '../../support/signals.js';

const DAY_MS = at('24:00');
const login = (begin: string, end: string | null, data = {}) =>
  signal({
    type: 'ssh.session',
    beginMs: at(begin),
    endMs: end === null ? null : at(end),
    source: 'buildbox',
    data: { user: 'mara', tty: 'pts/0', endReason: 'logout', ...data },
  });
const fields = (row: ReturnType<typeof login>) => {
  const [block] = buildSshBlocks([row], DAY_MS, 2 * DAY_MS);
  assert.ok(block);
  return sshTooltipFields(block, 'Buildbox', (ms) => `${ms / at('01:00')} h`).map((field) => field.join(' '));
};

test('a login is cut to the day, and tells when it really began and ended', () => {
  const cases: [string, string, object, string[]][] = [
    ['22:00', '25:30', {}, ['Anmeldung 22 h', 'Status abgemeldet']],
    ['22:00', '50:00', { endReason: null }, ['Anmeldung 22 h', 'zuletzt gesehen 50 h', 'Status noch angemeldet']],
    ['30:00', '50:00', { endReason: 'gone' }, ['Ende 50 h', 'Status ohne Abmeldung beendet']],
    ['30:00', '31:00', { endReason: 'vanished' }, ['Status noch angemeldet']],
    ['30:00', '31:00', { from: '10.0.0.7' }, ['von 10.0.0.7', 'Status abgemeldet']],
  ];
  for (const [begin, end, data, told] of cases) {
    const all = fields(login(begin, end, data));
    assert.deepEqual(
      all.filter((field) => !/^(Benutzer|Terminal|Rechner)/.test(field)),
      told,
    );
  }
});

test('only logins of the day are drawn, by begin', () => {
  const rows = [login('30:00', '31:00'), login('20:00', '26:00'), login('10:00', '11:00'), login('49:00', '50:00')];
  const blocks = buildSshBlocks(rows, DAY_MS, 2 * DAY_MS);
  assert.deepEqual(
    blocks.map(({ beginMs, endMs }) => [beginMs, endMs]),
    [
      [DAY_MS, at('26:00')],
      [at('30:00'), at('31:00')],
    ],
  );
});

test('an open session without an end runs until now', () => {
  const [block] = buildSshBlocks([login('30:00', null, { endReason: null })], DAY_MS, 2 * DAY_MS, at('33:00'));
  assert.equal(block?.endMs, at('33:00'));
});

test('a session is named by what is known of it', () => {
  assert.equal(sshTitle({ user: 'mara', tty: 'pts/0' }), 'mara auf pts/0');
  assert.equal(sshTitle({ user: '', tty: 'pts/0' }), 'pts/0');
  assert.equal(sshTitle({ user: '', tty: '' }), 'SSH-Sitzung');
});
