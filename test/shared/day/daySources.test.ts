import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  buildSourceLegend,
  daySources,
  matchesSource,
  sourceCountText,
  sourceField,
  sourceIdsOf,
  withSourceField,
} from '../../../src/shared/day/daySources.js';

test('the machines of a day keep the order and the first label that the day gives them', () => {
  const day = {
    signals: [{ source: 'mid' }, {}],
    sources: [
      { id: 'zeta', label: ' Zeta host ' },
      { id: 'local', label: 'a label of its own' },
      { id: 'b', label: '  ' },
      { id: 'b', label: 'too late' },
    ],
  };
  assert.deepEqual(daySources(day), [
    { id: 'local', label: 'Dieser Rechner' },
    { id: 'zeta', label: 'Zeta host' },
    { id: 'b', label: 'b' },
    { id: 'mid', label: 'mid' },
  ]);
  assert.deepEqual(daySources({ signals: [{ source: 'b' }] }), [{ id: 'b', label: 'b' }]);
  assert.deepEqual(sourceIdsOf([{ source: 'zeta' }, { source: 'alpha' }, {}, { source: '' }]), [
    'local',
    'alpha',
    'zeta',
  ]);
});

test('the legend counts signals and sessions, and only on a day of several machines', () => {
  assert.deepEqual(buildSourceLegend({ signals: [{}, {}] }), []);
  const day = { signals: [{}, { source: 'b' }], sessions: [{ source: 'b' }], sources: [{ id: 'idle', label: 'Idle' }] };
  assert.deepEqual(
    buildSourceLegend(day).map(({ key, count, remote }) => [key, count, remote]),
    [
      ['local', 1, false],
      ['idle', 0, true],
      ['b', 2, true],
    ],
  );
  assert.deepEqual([0, 1, 2].map(sourceCountText), ['0 Signale', '1 Signal', '2 Signale']);
});

test('a tooltip names the machine only where that says something', () => {
  const local = { id: 'local', label: 'Dieser Rechner' };
  assert.equal(sourceField([local], 'local'), null);
  assert.deepEqual(sourceField([local, { id: 'b', label: 'B' }], ''), ['Rechner', 'Dieser Rechner']);
  assert.deepEqual(sourceField([], 'b'), ['Rechner', 'b']);
  const content = { title: 'x', fields: [['Dauer', '1 h']] as const };
  assert.equal(withSourceField(content, null), content);
  assert.deepEqual(withSourceField(content, ['Rechner', 'b']).fields, [
    ['Rechner', 'b'],
    ['Dauer', '1 h'],
  ]);
});

test('an element without sources belongs to this machine', () => {
  assert.deepEqual(
    [undefined, ' ', 'local  b', 'b'].map((value) => matchesSource(value, 'local')),
    [true, true, true, false],
  );
  assert.equal(matchesSource('local  b', 'b'), true);
});
