import { el } from './elements.js';

/** Fills a line with pieces and a dot between them. It breaks behind the dots; only the name may break inside. */
export function dottedLine<Line extends HTMLElement>(line: Line, name: string, ...pieces: readonly string[]): Line {
  line.classList.add('dotted-line');
  line.append(el('span', 'dotted-name', name));
  for (const piece of pieces) line.append(' · ', el('wbr'), piece);
  return line;
}
