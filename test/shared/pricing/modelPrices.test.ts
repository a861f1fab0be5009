import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { TokenTotals } from '../../../src/shared/agents/session.js';
import {
  addCredits,
  copilotCredits,
  creditsOfTokens,
  estimateCost,
  estimateCostByKind,
  totalTokens,
} from '../../../src/shared/pricing/costs.js';
import { friendlyModelName, pricingProviderOf } from '../../../src/shared/pricing/modelPrices.js';

const TOKENS = { input: 0, output: 0, cacheRead: 0, cacheCreation5m: 0, cacheCreation1h: 0 };

test('a model has its own name and price, or none', () => {
  const million = { ...TOKENS, input: 1_000_000 };
  for (const [id, name, inputPrice, provider] of [
    [' Claude-Opus-4-6 ', 'Opus 4.6', 5, 'claude'],
    ['claude-opus-5[1m]', 'Opus 5', 5, 'claude'],
    ['claude-opus-5-20260401', 'Opus 5', 5, 'claude'],
    ['claude-opus-5-5', 'Opus 5.5', 4, 'claude'],
    ['claude-sonnet-4-5-20250929', 'Sonnet 4.5', 3, 'claude'],
    ['claude-opus-5-6', 'claude-opus-5-6', null, null],
    ['claude-opus-5.1', 'claude-opus-5.1', null, null],
    ['openai/gpt-5', 'GPT-5', 1.25, 'openai'],
    ['gpt-5-2025-08-07', 'GPT-5', 1.25, 'openai'],
    ['gpt-5.5-20260423', 'GPT-5.5', 5, 'openai'],
    ['gpt-5.5-pro', 'GPT-5.5 Pro', 30, 'openai'],
    ['gpt-5-codex', 'gpt-5-codex', null, null],
    ['<synthetic>', 'lokal erzeugt', 0, 'claude'],
    ['copilot/gpt-5.6-luna', 'GPT-5.6 Luna', null, null],
    ['copilot/', 'unbekannt', null, null],
    ['', 'unbekannt', null, null],
    [undefined, 'unbekannt', null, null],
  ] as const) {
    const cost = estimateCost(id, million);
    assert.deepEqual([friendlyModelName(id), cost, pricingProviderOf(id)], [name, inputPrice, provider]);
    assert.equal(estimateCostByKind(id, million)?.input ?? null, inputPrice);
  }
});

test('every kind of token has its price', () => {
  for (const [model, tokens, cost] of [
    ['claude-opus-4-6', { cacheCreation5m: 1_000_000 }, 6.25],
    ['claude-opus-4-6', { cacheCreation1h: 1_000_000 }, 10],
    ['claude-sonnet-4-6', { input: 2_000, output: 1_000, cacheRead: 100_000, cacheCreation5m: 10_000 }, 0.0885],
    ['gpt-5.5-pro', { cacheRead: 1_000_000 }, 30],
    ['claude-opus-5', { input: -5, output: Number.NaN }, 0],
  ] as const) {
    assert.equal(estimateCost(model, { ...TOKENS, ...tokens }), cost);
  }
  assert.equal(totalTokens({ ...TOKENS, nanoAiu: 5 }), 0);
});

test('no credits and a free call are not the same', () => {
  for (const [nanoAiu, credits] of [
    [1_500_000_000, 1.5],
    [0, 0],
    [-5, null],
  ] as const) {
    assert.equal(copilotCredits({ ...TOKENS, nanoAiu }), credits);
  }
  assert.equal(creditsOfTokens({ a: TOKENS }), null);
  assert.equal(creditsOfTokens({ a: TOKENS, b: { ...TOKENS, nanoAiu: 2e9 } }), 2);
  const target: TokenTotals = { ...TOKENS };
  addCredits(target, TOKENS);
  assert.equal('nanoAiu' in target, false);
  addCredits(target, { nanoAiu: -5 });
  assert.deepEqual(target, { ...TOKENS, nanoAiu: 0 });
});
