import assert from 'node:assert/strict';
import { test } from 'node:test';
import { throwTranscriptErrors } from '../../../src/core/errors/sourceFailures.js';
import { fsError } from '../../../src/core/remote/scripts/fileAnswers.js';

test('a folder that a remote failure names again stands in quotes both times', () => {
  const folder = '/srv/Kunde Müller GmbH';
  assert.throws(() => throwTranscriptErrors('claude', [`${folder}: ${fsError('EACCES', folder).message}`]), {
    message: `1 transcript error(s), first: "${folder}": EACCES: "${folder}"`,
  });
});
