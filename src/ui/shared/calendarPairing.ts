import type { UiPairing } from '../../shared/bridge/pairing.js';
import { append, svgEl } from './elements.js';
import { errorText } from './errorText.js';

/** How many calendars are paired. */
export function countTokens(pairing: Pick<UiPairing, 'origins'>): number {
  return pairing.origins.reduce((sum, { tokens }) => sum + tokens.length, 0);
}

/** An arrow that leaves a box, on a button that opens the browser. */
export function externalLinkIcon(className: string): SVGSVGElement {
  const icon = svgEl('svg', { viewBox: '0 0 24 24', 'aria-hidden': 'true', class: className });
  const lines = ['M14 4h6v6', 'M20 4l-9 9', 'M18 14v5a1 1 0 0 1-1 1H5a1 1 0 0 1-1-1V7a1 1 0 0 1 1-1h5'];
  return append(icon, ...lines.map((d) => svgEl('path', { d })));
}

/** Opens the web site of the calendar. Answers an empty text, or why it did not open. */
export async function openOrvaneWebsite(): Promise<string> {
  try {
    return await tracker.openWebsite();
  } catch (error) {
    return errorText(error);
  }
}
