import { sha1Hex } from '../model/signalIds.js';

// Chance and ids of the demo come from texts alone, so the same data always give the same day. The order of the draws
// is part of that: one more, or two exchanged, and every picture that was ever taken of a day shows another one.

/** Answers the next number from 0 up to, but not including, 1. */
export type Random = () => number;

export function makeRandom(seed: string): Random {
  let state = Buffer.from(sha1Hex(seed), 'hex').readUInt32LE(0);
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}

/** A whole number from 0 up to, but not including, the limit. */
export function drawBelow(random: Random, limit: number): number {
  return Math.floor(random() * limit);
}

export function drawFrom(random: Random, texts: readonly string[]): string {
  return texts[drawBelow(random, texts.length)] ?? '';
}

export function stableUuid(seed: string): string {
  const hex = sha1Hex(seed);
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-a${hex.slice(17, 20)}-${hex.slice(20, 32)}`;
}

/** Has the shape of a commit's hash. */
export function stableSha(seed: string): string {
  return sha1Hex(seed);
}
