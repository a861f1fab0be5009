import assert from 'node:assert/strict';
import { test } from 'node:test';
import { brainDestination } from '../../../src/shared/brain/destination.js';

test('only an address of this computer is promised to keep the facts here', () => {
  const cases = [
    ['openai', 'http://LocalHost:1234/v1', 'lokal'],
    ['openai', 'http://models.localhost/v1', 'lokal'],
    ['openai', 'http://[::1]:11434/v1', 'lokal'],
    ['openai', 'http://localhost.example.com/v1', 'localhost.example.com · Cloud'],
    ['openai', 'http://192.168.0.7/v1', '192.168.0.7 · Cloud'],
    ['openai', 'https://api.example.com/v1', 'example.com · Cloud'],
    ['openai', 'no address', 'no address · Cloud'],
    ['claude', 'http://localhost/v1', 'Claude · Cloud'],
  ] as const;
  for (const [provider, baseUrl, short] of cases) {
    const destination = brainDestination({ provider, baseUrl, model: 'm' });
    assert.deepEqual([destination.short, destination.local], [short, short === 'lokal']);
  }
});
