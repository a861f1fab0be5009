import assert from 'node:assert/strict';
import { test } from 'node:test';
import { candidatesForDay, candidatesFromTopics, parseProposalTopics } from '../../../src/shared/brain/candidates.js';
import { digestEvidence } from '../../../src/shared/brain/digest.js';
import { parseBrainAnswer } from '../../../src/shared/brain/proposalAnswer.js';
import { proposalCsv } from '../../../src/shared/brain/proposalCsv.js';
import { at, span } from '../../support/at.js';

const CANDIDATES = [{ id: 'c1', key: 'shop', label: 'Shop', examples: [] }];
const SHORT_DAY = { dayStartMs: 0, dayEndMs: at('23:00') };

test('every defect of an answer is told, and the rest is taken', () => {
  const block = (start: unknown, end: string, fields = {}) => ({ start, end, candidate: 'c1', ...fields });
  const blocks = [
    block('09:30', '11:00', { candidate: 'unknown', confidence: '1' }),
    block('9:00', '10:00', { candidate: ' c1 ', confidence: 1.7, description: ' Cart ', why: [1, ...'abcd'] }),
    block('10:15', '10:30'),
    null,
    block({ toString: 1 }, '23:60'),
    block('22:00', '24:00'),
    block('12:00', '12:00'),
    block('12:00', '13:00', { candidate: 'C1' }),
  ];
  const answer = `<THINK>{no}</think>Here {it} is:\n\`\`\`json\n${JSON.stringify({ blocks })}\n\`\`\` {}`;
  assert.deepEqual(parseBrainAnswer(answer, CANDIDATES, SHORT_DAY), {
    blocks: [
      { ...span('09:00-10:00'), key: 'shop', candidateId: 'c1', description: 'Cart', confidence: 1, why: [...'abc'] },
      { ...span('10:00-11:00'), key: 'unbekannt', candidateId: 'unknown', description: '', confidence: 0.5, why: [] },
    ],
    problems: [
      'block 4: times ?-? are not on the day',
      'block 5: times {"toString":1}-23:60 are not on the day',
      'block 6: times 22:00-24:00 are not on the day',
      'block 7: ends before it starts',
      'block 8: "C1" is not a candidate',
      '09:30: overlaps, moved to 10:00',
      '10:15-10:30: inside an earlier block',
    ],
  });
  for (const [nonsense, problem] of [
    ['} {', /^unreadable answer: the answer holds no JSON object$/],
    ['{"blocks": [}', /^unreadable answer: /],
    ['{"blocks": 1}', /no "blocks" array/],
  ] as const) {
    assert.match(parseBrainAnswer(nonsense, [], SHORT_DAY).problems.join(), problem);
  }
});

test('neighbouring quarter hours with the same leading evidence are one line', () => {
  const tokens = new Map(Object.entries({ 'titel:cart': 2, besprechung: 1, 'ticket:7': 2, 'repo:a': 3, weak: 0.5 }));
  const minutes = ['09:00', '09:29', '09:30', '09:45', '10:00'].map((time) => ({
    minuteMs: at(time),
    present: time !== '09:30',
    tokens: time === '10:00' ? new Map() : tokens,
  }));
  const leading = 'Shop [repository], #7 [ticket], "cart" [title], besprechung';
  assert.deepEqual(
    digestEvidence(minutes, 0, (key) => (key === 'repo:a' ? 'Shop' : undefined)),
    [
      `09:00-09:30 present 2 min: ${leading}`,
      `09:45-10:00 present 1 min: ${leading}`,
      '10:00-10:15 present 1 min: no evidence',
    ],
  );
});

test('topics of one name are one candidate, and malformed ones none', () => {
  const topics = parseProposalTopics([
    { key: 'a', label: 'Web\n\tshop', ms: 30 },
    { key: 'b', label: 'Mail', ms: 70 },
    { key: 'c', label: 'WEB SHOP', ms: 50 },
    { key: 'd', label: ' ', ms: 1 },
    { key: 'e', label: 'E', ms: -1 },
    null,
  ]);
  assert.deepEqual(
    candidatesFromTopics(topics).map(({ id, key, label }) => [id, key, label].join()),
    ['c1,c,WEB SHOP', 'c2,b,Mail'],
  );
  assert.equal(parseProposalTopics(Array(45).fill(topics[0])).length, 40);
});

test('the bookings of the proposed day are no candidates, but still tell what makes a target', () => {
  const properties = [
    { name: 'APP_Project', dataType: 'Relation' },
    { name: 'text', dataType: 'String' },
  ];
  const entity = { name: 'Booking', primaryKeyName: 'id', displayPropertyName: 'text', properties };
  const booking = (day: string, project: string, text: string) => ({
    APP_BeginTime: `2026-10-${day}T09:00:00`,
    APP_EndTime: `2026-10-${day}T10:00:00`,
    APP_Project: { objectUuid: project, displayValue: project },
    text,
  });
  const rows = [booking('07', 'Harbor', 'Crane\n check'), booking('08', 'Harbor', ' '), booking('09', 'Mill', 'Wheel')];
  assert.deepEqual(candidatesForDay(entity, rows, new Date(2026, 9, 9).getTime()), [
    { id: 'c1', key: '["Harbor"]', label: 'Harbor', examples: ['Crane check'] },
  ]);
});

test('the CSV defuses a formula before it quotes by the separator of the language', () => {
  const beginMs = new Date(2026, 2, 2, 23, 30).getTime();
  const block = {
    beginMs,
    endMs: beginMs + at('01:30'),
    target: 'a,b',
    description: '=1;"x"',
    confidence: 0.125,
    why: [],
  };
  assert.equal(
    proposalCsv([block], 'de'),
    `Tag;Von;Bis;Dauer;Ziel;Beschreibung;Sicher (%)\r\n2026-03-02;23:30;01:00;01:30;a,b;"'=1;""x""";13\r\n`,
  );
  assert.match(proposalCsv([{ ...block, description: '-a;b' }], 'en'), /^Day,From,.*\r\n.*,"a,b",'-a;b,13\r\n$/);
  const pasted = proposalCsv([{ ...block, description: '\t-x-y\t=1+1\n=cmd|calc\r\n@a\r+b' }], 'de');
  assert.equal(pasted.split(';').at(-2), `"'\t'-x-y\t'=1+1\n'=cmd|calc\r\n'@a\r'+b"`);
});
