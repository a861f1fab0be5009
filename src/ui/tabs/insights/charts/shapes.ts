import { el, svgEl } from '../../../shared/elements.js';
import type { ChartSurface } from './chartSurface.js';

export interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** The place of a chart, which the surface fills with what `draw` makes for a width. */
export function svgHost(surface: ChartSurface, draw: (width: number) => SVGSVGElement): HTMLElement {
  const host = el('div', 'ins-svg-host');
  surface.add(host, (width) => host.replaceChildren(draw(width)));
  return host;
}

/** One image for a screen reader. */
export function svgRoot(exactWidth: number, exactHeight: number, ariaLabel: string): SVGSVGElement {
  const width = Math.round(exactWidth);
  const height = Math.round(exactHeight);
  const viewBox = `0 0 ${width} ${height}`;
  return svgEl('svg', { class: 'ins-svg', width, height, viewBox, role: 'img', 'aria-label': ariaLabel });
}

export function rect(className: string, { x, y, width, height }: Box, colour?: string): SVGRectElement {
  const shape = svgEl('rect', {
    class: className,
    x: x.toFixed(2),
    y: y.toFixed(2),
    width: Math.max(0, width).toFixed(2),
    height: Math.max(0, height).toFixed(2),
  });
  return colour === undefined ? shape : paint(shape, colour);
}

export function line(className: string, x1: number, y1: number, x2: number, y2: number): SVGLineElement {
  return svgEl('line', { class: className, x1, y1, x2, y2 });
}

/** `y` is the line that the letters stand on. */
export function label(className: string, text: string, x: number, y: number, anchor: 'middle' | 'end' = 'middle') {
  const element = svgEl('text', { class: className, x: x.toFixed(1), y: y.toFixed(1), 'text-anchor': anchor });
  element.textContent = text;
  return element;
}

/** By a style property: the page refuses style attributes, and an SVG attribute knows no `var()`. */
export function paint<Shape extends HTMLElement | SVGElement>(shape: Shape, colour: string): Shape {
  shape.style.setProperty(shape instanceof SVGElement ? 'fill' : 'background', colour);
  return shape;
}

/** The colour beside a name. */
export function swatch(colour: string, className = 'ins-swatch'): HTMLElement {
  const element = paint(el('span', className), colour);
  element.ariaHidden = 'true';
  return element;
}
