import assert from 'node:assert/strict';
import { test } from 'node:test';
import { validateQuestion } from '../../../src/core/ipc/assistantRequests.js';
import {
  validateAllowedOrigin,
  validateApiChange,
  validateKnownOrigin,
  validateLabel,
  validateNewOrigin,
  validateTokenId,
} from '../../../src/core/ipc/calendarRequests.js';
import { validateBooleanField } from '../../../src/core/ipc/payload.js';
import {
  validateActiveDaysRequest,
  validateAgentUsageRequest,
  validateAnalyticsRequest,
  validateDayKey,
  validateDeleteRequest,
  validateRange,
} from '../../../src/core/ipc/rangeRequests.js';
import {
  validateKnownHostId,
  validateNewHostRequest,
  validateRemotePathField,
  validateSshAliasField,
} from '../../../src/core/ipc/remoteRequests.js';
import { isTrustedRendererUrl } from '../../../src/core/ipc/trustedSender.js';
import {
  validateBoardTaskId,
  validatePauseMinutes,
  validateRenderReport,
} from '../../../src/core/ipc/windowRequests.js';
import { setFormatLocale, setLanguage } from '../../../src/shared/i18n/texts.js';
import type { ValidationResult } from '../../../src/shared/model/validation.js';

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;
const UUID = '01234567-89ab-cdef-0123-456789abcdef';
const KNOWN = ['https://known.example'];

/** A payload and what comes of it: the value, or the field and the begin of the sentence that refuse it. */
type Case = readonly [payload: unknown, expected: unknown];

const refuses = (field: string, message: string) => ({ field, message });

const TABLES: readonly (readonly [
  name: string,
  validate: (payload: unknown) => ValidationResult<unknown>,
  cases: readonly Case[],
])[] = [
  [
    'a day key',
    validateDayKey,
    [
      ['2028-02-29', '2028-02-29'],
      ['2026-02-30', refuses('dayKey', 'Dieses Datum gibt es nicht.')],
      ['1999-12-31', refuses('dayKey', 'Datum liegt außerhalb')],
      ['2026-1-1', refuses('dayKey', 'Datum muss als JJJJ-MM-TT')],
      // Measured before it is trimmed.
      [' 2026-01-01', refuses('dayKey', 'Kein Datum angegeben.')],
      [20260101, refuses('dayKey', 'Kein Datum angegeben.')],
    ],
  ],
  [
    'a range',
    validateRange,
    [
      [
        { fromMs: 0, toMs: 400 * DAY_MS, more: 1 },
        { fromMs: 0, toMs: 400 * DAY_MS },
      ],
      [{ fromMs: 0, toMs: 400 * DAY_MS + 1 }, refuses('range', 'Der Zeitraum darf höchstens 400 Tage')],
      [{ fromMs: 5, toMs: 5 }, refuses('range', 'Der Beginn muss vor dem Ende liegen.')],
      [{ fromMs: '0', toMs: 5 }, refuses('range', 'Zeitraum muss aus zwei Zeitpunkten bestehen.')],
      [[0, 5], refuses('range', 'Kein Zeitraum angegeben.')],
    ],
  ],
  [
    'an agent usage request',
    validateAgentUsageRequest,
    [
      [
        { ranges: [{ fromMs: 0, toMs: 5 }], groupBy: ['agent', 'agent', 'context'] },
        { ranges: [{ fromMs: 0, toMs: 5 }], groupBy: ['agent', 'context'] },
      ],
      [
        { ranges: [0, 62 * DAY_MS].map((fromMs) => ({ fromMs, toMs: fromMs + HOUR_MS })), groupBy: ['agent'] },
        refuses('ranges', 'Die Zeiträume dürfen zusammen höchstens 62 Tage'),
      ],
      [{ ranges: Array(51).fill({ fromMs: 0, toMs: 1 }) }, refuses('ranges', 'Zwischen 1 und 50')],
      [{ ranges: [{ fromMs: 1, toMs: 0 }] }, refuses('ranges', 'Der Beginn muss vor dem Ende')],
      [{ ranges: [{ fromMs: 0, toMs: 1 }], groupBy: ['toString'] }, refuses('groupBy', 'Unbekannte Gruppierung.')],
      [{ ranges: [{ fromMs: 0, toMs: 1 }], groupBy: Array(6).fill('day') }, refuses('groupBy', 'Keine Gruppierung')],
    ],
  ],
  [
    'the days of the week strip',
    validateActiveDaysRequest,
    [
      [{ dayKeys: Array(14).fill('2026-01-01') }, ['2026-01-01']],
      [{ dayKeys: Array(15).fill('2026-01-01') }, refuses('dayKeys', 'Höchstens 14 Tage')],
      [{ dayKeys: ['2026-13-01'] }, refuses('dayKeys', 'Datum liegt außerhalb')],
      [null, refuses('dayKeys', 'Keine Tage angegeben.')],
    ],
  ],
  [
    'a request for insights',
    validateAnalyticsRequest,
    [
      [
        { fromDayKey: '2026-01-01', toDayKey: '2026-03-03', refresh: false },
        { fromDayKey: '2026-01-01', toDayKey: '2026-03-03' },
      ],
      [{ fromDayKey: '2026-01-01', toDayKey: '2026-03-04' }, refuses('range', 'Der Zeitraum darf höchstens 62 Tage')],
      [{ fromDayKey: '2026-01-02', toDayKey: '2026-01-01' }, refuses('range', 'Der Beginn muss')],
      [{ fromDayKey: '2026-01-01' }, refuses('toDayKey', 'Kein Datum angegeben.')],
      [{ fromDayKey: '2026-01-01', toDayKey: '2026-01-01', refresh: 'yes' }, refuses('refresh', 'Ungültiger Wert')],
    ],
  ],
  [
    'a deletion',
    validateDeleteRequest,
    [
      [
        { scope: 'all', fromMs: 'x' },
        { scope: 'all', notes: false },
      ],
      [{ scope: 'range', notes: true }, refuses('range', 'Zeitraum muss aus')],
      [{ scope: 'everything' }, refuses('scope', 'Unbekannter Löschbereich.')],
      [{ scope: 'today', notes: 1 }, refuses('notes', 'Erwartet wird ja oder nein.')],
    ],
  ],
  [
    'a pause',
    validatePauseMinutes,
    [
      [{ minutes: null }, null],
      [{ minutes: 1440 }, 1440],
      ...[0, 1441, 1.5, '5', undefined].map((minutes): Case => [{ minutes }, refuses('minutes', 'Pausendauer muss')]),
    ],
  ],
  [
    'an allowed origin',
    validateAllowedOrigin,
    [
      ['https://a.example/', 'https://a.example'],
      ['http://localhost:3000', 'http://localhost:3000'],
      ['https://a.example//', refuses('origin', 'Bitte genau so schreiben')],
      [
        'https://A.example',
        refuses('origin', 'Bitte genau so schreiben, wie der Browser es sendet: https://a.example'),
      ],
      ['https://a.example:443', refuses('origin', 'Bitte genau so schreiben')],
      ['https://a.example?', refuses('origin', 'Bitte genau so schreiben')],
      ['https://a.example/x', refuses('origin', 'Eine Adresse besteht nur aus')],
      ['https://me:secret@a.example', refuses('origin', 'Benutzername und Kennwort')],
      ['https://*.example', refuses('origin', 'Platzhalter')],
      ['http://localhost:80', refuses('origin', 'Bei http://localhost muss der Port')],
      ['http://a.example:3000', refuses('origin', 'http:// ist nur für localhost')],
      ['http://127.0.0.1:0', refuses('origin', 'Der Port muss zwischen 1 und 65535')],
      ['ftp://a.example', refuses('origin', 'Erlaubt sind nur https://')],
      ['a.example', refuses('origin', 'Das ist keine gültige Adresse')],
      ['/', refuses('origin', 'Keine Adresse angegeben.')],
    ],
  ],
  [
    'a typed origin',
    (payload) => validateNewOrigin(payload, KNOWN),
    [
      [{ origin: ' A.example/calendar?day=1 ' }, 'https://a.example'],
      [{ origin: 'known.example' }, refuses('origin', 'Diese Adresse ist bereits eingetragen.')],
      [{ origin: 'localhost:3000' }, refuses('origin', 'Eine Adresse besteht nur aus')],
      [{ origin: 7 }, refuses('origin', 'Keine Adresse angegeben.')],
    ],
  ],
  [
    'a known origin',
    (payload) => validateKnownOrigin(payload, KNOWN),
    [
      [{ origin: 'https://known.example' }, 'https://known.example'],
      [{ origin: 'https://known.example/' }, refuses('origin', 'Diese Adresse steht nicht')],
      ['https://known.example', refuses('origin', 'Keine Adresse angegeben.')],
    ],
  ],
  [
    'a token id',
    (payload) => validateTokenId(payload, ['abc']),
    [
      [{ id: 'abc' }, 'abc'],
      [{ id: 'abd' }, refuses('id', 'Dieses Token gibt es nicht (mehr).')],
      [{ id: 'a b' }, refuses('id', 'Ungültige Token-Kennung.')],
      [undefined, refuses('id', 'Kein Token angegeben.')],
    ],
  ],
  [
    'a token label',
    validateLabel,
    [
      [{ label: null }, ''],
      [{ label: ' a\tb\u0007 ' }, 'a b'],
      [{ label: 'x'.repeat(201) }, refuses('label', 'Bezeichnung ist zu lang.')],
      [{ label: 5 }, refuses('label', 'Bezeichnung ist zu lang.')],
    ],
  ],
  [
    'a change of the API',
    validateApiChange,
    [
      [{ port: 41_337, other: 1 }, { port: 41_337 }],
      [{ enabled: false }, { enabled: false }],
      [{ other: 1 }, refuses('api', 'Keine Änderung angegeben.')],
      [{ enabled: null }, refuses('enabled', 'Erwartet wird')],
      [{ port: Number.NaN }, refuses('port', 'Bitte eine ganze Zahl von 1 bis 65')],
      [{ port: 65_536 }, refuses('port', 'Bitte eine ganze Zahl')],
    ],
  ],
  [
    'a yes or no',
    (payload) => validateBooleanField(payload, 'enabled'),
    [
      [{ enabled: false }, false],
      [{ enabled: 0 }, refuses('enabled', 'Erwartet wird ja oder nein.')],
    ],
  ],
  [
    'a session of the board',
    validateBoardTaskId,
    [
      [{ id: `CLAUDE:${UUID.toUpperCase()}` }, `CLAUDE:${UUID.toUpperCase()}`],
      [{ id: 'demo:123' }, 'demo:123'],
      ...['demo:1234', 'Demo:7', `${UUID}/..`].map((id): Case => [{ id }, refuses('id', 'Unbekannte Sitzung.')]),
    ],
  ],
  [
    'an SSH alias',
    validateSshAliasField,
    [
      [{ alias: ' kim@build-01 ' }, 'kim@build-01'],
      [{ alias: 'a$b@build-01' }, 'a$b@build-01'],
      [{ alias: 'kim@`id`' }, refuses('alias', 'Der SSH-Host darf keine Anführungszeichen')],
      [{ alias: '-oProxyCommand=id' }, refuses('alias', 'Der SSH-Host darf nicht mit „-“ beginnen.')],
      [{ alias: ' ' }, refuses('alias', 'Der SSH-Host darf nicht leer sein.')],
      [{}, refuses('alias', 'Kein SSH-Host angegeben.')],
    ],
  ],
  [
    'a remote folder to start in',
    (payload) => validateRemotePathField(payload, 'path', '~'),
    [
      [{}, '~'],
      [{ path: ' ' }, '~'],
      [{ path: '~/a\tb' }, '~/a\tb'],
      [{ path: null }, refuses('path', 'Kein Pfad angegeben.')],
      [{ path: '~kim' }, refuses('path', 'Pfade auf dem Rechner beginnen')],
      [{ path: '/a\nb' }, refuses('path', 'Der Pfad darf keine Zeilenumbrüche')],
      [{ path: `/${'a'.repeat(1024)}` }, refuses('path', 'Der Pfad darf höchstens 1024')],
    ],
  ],
  [
    'a configured host',
    (payload) => validateKnownHostId(payload, ['build']),
    [
      [{ id: 'build' }, 'build'],
      [{ id: ' build' }, refuses('id', 'Ungültige Rechner-Kennung.')],
      [{ id: 'other' }, refuses('id', 'Diesen Rechner gibt es nicht (mehr).')],
    ],
  ],
  [
    'a new host',
    validateNewHostRequest,
    [
      [
        { alias: 'build', label: ' \u0085 ' },
        { alias: 'build', label: '', existingIds: [], importHistory: true },
      ],
      [{ alias: 'build', label: 'x'.repeat(101) }, refuses('label', 'Der Anzeigename')],
      [{ alias: 'build', existingIds: ['Upper'] }, refuses('existingIds', 'Ungültige Liste')],
      [{ alias: 'build', importHistory: 'no' }, refuses('importHistory', 'Erwartet wird')],
    ],
  ],
  [
    'a question to the assistant',
    validateQuestion,
    [
      [
        { question: ' Why? ', fromDayKey: '2026-01-31', toDayKey: '2026-01-01' },
        {
          question: 'Why?',
          fromDayKey: '2026-01-01',
          toDayKey: '2026-01-31',
          dayStarts: Array.from({ length: 31 }, (_, day) => new Date(2026, 0, day + 1).getTime()),
        },
      ],
      [
        { question: 'Why?', fromDayKey: '2026-01-01', toDayKey: '2026-02-01' },
        refuses('period', 'Der Zeitraum darf höchstens 31 Tage'),
      ],
      [{ question: 'Why?', fromDayKey: '2026-02-30', toDayKey: '2026-02-01' }, refuses('period', 'Kein gültiger')],
      [{ question: ' ' }, refuses('question', 'Bitte eine Frage eingeben.')],
    ],
  ],
];

for (const [name, validate, cases] of TABLES) {
  test(`${name} is read as it was meant, or refused with a sentence`, () => {
    setLanguage('de');
    for (const [payload, expected] of cases) {
      const result = validate(payload);
      const said = JSON.stringify(payload);
      if (result.ok) {
        assert.deepEqual(result.value, expected, said);
      } else {
        const { field, message } = expected as { field?: string; message?: string };
        assert.equal(result.error.field, field, said);
        assert.ok(result.error.message.startsWith(message ?? '?'), `${said}: ${result.error.message}`);
      }
    }
  });
}

test('a refusal speaks the language and the numbers of the moment', () => {
  setLanguage('en');
  setFormatLocale('en-US');
  const result = validateApiChange({ port: 0 });
  assert.equal(!result.ok && result.error.message, 'Enter a whole number from 1 to 65,535.');
});

test('a render report keeps what is usable of it', () => {
  const counts = { ...Object.fromEntries(Array.from({ length: 70 }, (_, i) => [`row${i}`, i])), row1: -1, row2: 2.5 };
  const problems = [' late ', 'x'.repeat(501), ' ', 5, ...Array(40).fill('again')];
  const report = validateRenderReport({ tab: 'heute ', counts, problems });
  assert.ok(report.ok);
  assert.equal(report.value.tab, 'heute');
  assert.deepEqual(Object.keys(report.value.counts).length, 62);
  assert.deepEqual(report.value.problems, ['late', ...Array(28).fill('again')]);
  assert.equal(validateRenderReport({ tab: 'heute', counts: [] }).ok, false);
  assert.equal(validateRenderReport({ tab: 'today' }).ok, false);
});

test('only the page itself may call', () => {
  const trusts = (url: unknown, caseInsensitive = false) =>
    isTrustedRendererUrl(url, ['app://tracker/index.html'], { allowedProtocols: ['app:'], caseInsensitive });
  assert.ok(trusts('app://tracker/index.html?a=1#b'));
  assert.ok(trusts('app://tracker/x/../index.html'));
  assert.ok(trusts('app://tracker/Index.html', true));
  for (const url of [
    'app://tracker/Index.html',
    'app://tracker/note.html',
    'app://other/index.html',
    'file:///index.html',
    `app://tracker/index.html?${'a'.repeat(4096)}`,
    '',
    null,
  ]) {
    assert.equal(trusts(url), false, String(url));
  }
});
