import type { GitEventKind } from '../../../shared/model/signals.js';
import { svgEl } from '../../shared/elements.js';
import { GIT_EVENT_ICON_PATHS } from '../../shared/gitMarks.js';

// Decorative: each stands beside its name.

const HIDDEN = { 'aria-hidden': 'true', focusable: 'false' };
const STROKED = { fill: 'none', stroke: 'currentColor', 'stroke-linecap': 'round', 'stroke-linejoin': 'round' };

/** The line symbol of a git event, in the colour of its mark. */
export function gitEventIcon(kind: GitEventKind): SVGSVGElement {
  const icon = svgEl('svg', { class: 'git-event-icon', viewBox: '0 0 12 12', width: 12, height: 12, ...HIDDEN });
  icon.append(svgEl('path', { d: GIT_EVENT_ICON_PATHS[kind], 'stroke-width': 1.6, ...STROKED }));
  return icon;
}

/** Stands for the name of the folded Fenster track, whose head is too narrow for it. */
export function windowTrackIcon(): SVGSVGElement {
  const icon = svgEl('svg', { class: 'tl-track-icon', viewBox: '0 0 16 16', width: 13, height: 13, ...HIDDEN });
  icon.append(
    svgEl('rect', { x: 1.75, y: 2.75, width: 12.5, height: 10.5, rx: 1.5, 'stroke-width': 1.5, ...STROKED }),
    svgEl('path', { d: 'M1.75 6.25h12.5', 'stroke-width': 1.5, ...STROKED }),
  );
  return icon;
}
