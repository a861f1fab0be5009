import assert from 'node:assert/strict';
import { test } from 'node:test';
import { combineAnchors } from '../../../src/shared/booking/anchors.js';
import { declaredAnchors, type TenantDeclarations, ticketOfTask } from '../../../src/shared/booking/declaredAnchors.js';
import { learnAnchors } from '../../../src/shared/booking/learnAnchors.js';

const TEMPLATES = [
  { key: 'T1', values: { project: 'P-1', task: 'crane' } },
  { key: 'T2', values: { project: 'P-1', task: null } },
];
const CONTEXTS = [
  { key: 'repo:harbor', aliases: ['Harbor', 'pier'] },
  { key: 'repo:git/dock', aliases: ['dock', 'Pier'] },
];

function declare(declarations: TenantDeclarations) {
  const { anchors, problems } = declaredAnchors(declarations, { templates: TEMPLATES }, { contexts: CONTEXTS });
  return { anchors: anchors.map(({ token, templateKey, weight }) => `${token} ${templateKey} ${weight}`), problems };
}

test('a task has a ticket by its work item or its code', () => {
  const tickets = [
    { workItemId: 6015, code: '5941' },
    { workItemId: 0, code: ' #5941 ' },
    { workItemId: null, code: '123456' },
    { code: '#123' },
    { code: '1234567' },
    { code: 'AB-1234' },
    { code: null },
  ].map(ticketOfTask);
  assert.deepEqual(tickets, ['6015', '5941', '123456', '', '', '', '']);
});

test('a ticket speaks for the templates of its task, else more weakly for those of its project', () => {
  const booked = { uuid: 'CRANE', projectUuid: 'p-1', workItemId: 6015 };
  const neverBooked = { ...booked, uuid: 'rope' };
  assert.deepEqual(declare({ tasks: [booked] }).anchors, ['ticket:6015 T1 1']);
  assert.deepEqual(declare({ tasks: [neverBooked] }).anchors, ['ticket:6015 T1 0.5', 'ticket:6015 T2 0.5']);
  assert.deepEqual(declare({ tasks: [neverBooked, booked, neverBooked] }).anchors, [
    'ticket:6015 T1 1',
    'ticket:6015 T2 0.5',
  ]);
  assert.deepEqual(
    declare({
      tasks: [
        { ...booked, uuid: '' },
        { uuid: 'rope', workItemId: 6015 },
      ],
    }).anchors,
    [],
  );
});

test('a repository speaks for the templates of its project when exactly one context has its name', () => {
  const projects = [
    { uuid: 'p-1', repos: [' HARBOR', '', 'pier', 'ship'] },
    { uuid: 'p-2', repos: ['dock', 'ship'] },
  ];
  assert.deepEqual(declare({ projects }), {
    anchors: ['repo:harbor T1 1', 'repo:harbor T2 1'],
    problems: [
      'repository "pier" of project p-1 is ambiguous: repo:harbor, repo:git/dock',
      'repository "ship" of project p-1 matches no context',
      'project p-2 has no Schablone, so repository "dock" points nowhere',
      'repository "ship" of project p-2 matches no context',
    ],
  });
});

/** A hundred booked minutes, 30 of them on T1, with the token t in the first ones of each template. */
function learn(onT1: number, onT2: number) {
  const minutes = Array.from({ length: 101 }, (_, minuteMs) => {
    const hasToken = minuteMs < 30 ? minuteMs < onT1 : minuteMs - 30 < onT2 || minuteMs === 100;
    return { minuteMs, present: true, tokens: new Map(hasToken ? [['t', 5]] : []) };
  });
  const truth = new Map(minutes.slice(0, 100).map(({ minuteMs }) => [minuteMs, minuteMs < 30 ? 'T1' : 'T2']));
  return learnAnchors([minutes], truth, ['T1', 'T2']);
}

test('bookings teach which token goes with which template, unless it is too rare or meets it by chance', () => {
  const learned = { token: 't', templateKey: 'T1', source: 'gelernt', support: 15 };
  assert.deepEqual(learn(15, 5), [{ ...learned, weight: 16 / 22, lift: 2.5 }]);
  const [common, ...others] = learn(15, 12);
  assert.deepEqual([common?.weight, common?.lift?.toFixed(2), others.length], [16 / 29, '1.85', 0]);
  assert.deepEqual(
    learnAnchors([[{ minuteMs: 0, present: true, tokens: new Map([['t', 1]]) }]], new Map(), ['T1']),
    [],
  );
});

test('what was declared beats what was learned', () => {
  const declared = { token: 'b', templateKey: 'T1', weight: 0.5, source: 'erklaert', support: 0 } as const;
  const learned = { ...declared, weight: 0.7, source: 'gelernt', support: 20 } as const;
  const other = { ...learned, templateKey: 'T2' };
  const first = { ...learned, token: 'a' };
  const index = combineAnchors([declared], [learned, other, first]);
  assert.deepEqual(index.anchors, [first, other, declared]);
  assert.deepEqual(index.byToken.get('b'), [other, declared]);
});
