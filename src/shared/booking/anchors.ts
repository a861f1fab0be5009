import { compareUnits } from '../day/compareText.js';

/** Ties a token of the minute evidence to a booking template that it speaks for. */
export interface BookingAnchor {
  readonly token: string;
  readonly templateKey: string;
  readonly weight: number;
  /** Declared by the tenant's data or learned from past bookings. */
  readonly source: 'erklaert' | 'gelernt';
  /** The booked minutes that the token shared with the template; 0 for a declared anchor. */
  readonly support: number;
  /** How much more often than by chance they met. Learned anchors only. */
  readonly lift?: number;
}

/** At most one anchor per token and template. */
export interface AnchorIndex {
  /** By token, the heaviest of a token first. */
  readonly anchors: readonly BookingAnchor[];
  readonly byToken: ReadonlyMap<string, readonly BookingAnchor[]>;
}

/** What was declared beats what was learned for the same token and template. */
export function combineAnchors(declared: readonly BookingAnchor[], learned: readonly BookingAnchor[]): AnchorIndex {
  const byPair = new Map([...learned, ...declared].map((anchor) => [anchorPair(anchor), anchor]));
  const anchors = [...byPair.values()].sort((a, b) => compareUnits(a.token, b.token) || b.weight - a.weight);
  const byToken = new Map<string, BookingAnchor[]>();
  for (const anchor of anchors) {
    const sameToken = byToken.get(anchor.token);
    if (sameToken) sameToken.push(anchor);
    else byToken.set(anchor.token, [anchor]);
  }
  return { anchors, byToken };
}

/** Identifies the token and the template of an anchor. */
export function anchorPair({ token, templateKey }: Pick<BookingAnchor, 'token' | 'templateKey'>): string {
  return `${token}\0${templateKey}`;
}
