import { append, el, svgEl } from './elements.js';
import { attachHint } from './tooltip.js';

/** Lines on a grid of 24 units, like the icons of the rail. */
export function lineIcon(path: string, className = ''): SVGSVGElement {
  const attributes = { viewBox: '0 0 24 24', 'aria-hidden': 'true' };
  return append(svgEl('svg', { class: `icon ${className}`.trim(), ...attributes }), svgEl('path', { d: path }));
}

/** Lines on a grid of 16 units. */
export function smallIcon(path: string, className = ''): SVGSVGElement {
  const attributes = { viewBox: '0 0 16 16', 'aria-hidden': 'true', focusable: 'false' };
  return append(
    svgEl('svg', { class: `icon is-small ${className}`.trim(), ...attributes }),
    svgEl('path', { d: path }),
  );
}

/** A button without a word: its label is its name and its hint; `detail` says what it does. */
export function iconButton(path: string, label: string, className: string, detail = ''): HTMLButtonElement {
  const button = append(el('button', `btn btn-quiet btn-icon-only ${className}`.trim()), smallIcon(path));
  button.type = 'button';
  button.ariaLabel = label;
  if (detail !== '') button.ariaDescription = detail;
  attachHint(button, detail === '' ? label : `${label}. ${detail}`);
  return button;
}

export function copyIconButton(label: string, className = ''): HTMLButtonElement {
  return iconButton('M5.75 5.75h7v7.5h-7zM3.25 10.25v-7.5h7', label, `copy-icon ${className}`);
}

export function clearIconButton(label: string, className = ''): HTMLButtonElement {
  return iconButton('M4.5 4.5l7 7M11.5 4.5l-7 7', label, `clear-icon ${className}`);
}
