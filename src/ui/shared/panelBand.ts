import { append, el, svgEl } from './elements.js';
import { keyedButton } from './focusKeys.js';
import { attachHint, hideTooltip } from './tooltip.js';

/** Strokes on a grid of 16 by 16. */
const BAND_SIGNS = {
  notizen: 'M9.5 2H3.5v12h9V5zM9.5 2v3h3M5.75 8.25h4.5M5.75 11h3',
  ki: 'M8 1.75v3M8 11.25v3M1.75 8h3M11.25 8h3M3.6 3.6l2.1 2.1M10.3 10.3l2.1 2.1M3.6 12.4l2.1-2.1M10.3 5.7l2.1-2.1',
  dateien: 'M9.5 2H3.5v12h9V5zM9.5 2v3h3',
  fenstertitel:
    'M3.5 3h9A1.5 1.5 0 0 1 14 4.5v7a1.5 1.5 0 0 1-1.5 1.5h-9A1.5 1.5 0 0 1 2 11.5v-7A1.5 1.5 0 0 1 3.5 3zM2 6.25h12',
  anwendungen: 'M2.5 2.5h4v4h-4zM9.5 2.5h4v4h-4zM2.5 9.5h4v4h-4zM9.5 9.5h4v4h-4z',
  schlagwoerter: 'M2.5 4h11M2.5 8h6.5M2.5 12h9',
  wlans: 'M1.75 6.4a9 9 0 0 1 12.5 0M4.1 9.1a5.6 5.6 0 0 1 7.8 0M6.45 11.8a2.2 2.2 0 0 1 3.1 0',
  brain:
    'M3.5 2.75h9A1.5 1.5 0 0 1 14 4.25v5.5a1.5 1.5 0 0 1-1.5 1.5H7.5l-3 2.5v-2.5h-1A1.5 1.5 0 0 1 2 9.75v-5.5a1.5 1.5 0 0 1 1.5-1.5zM5.25 7h5.5',
} as const;

export interface PanelBandOptions {
  /** Chooses the sign. */
  readonly id: keyof typeof BAND_SIGNS;
  readonly title: string;
  readonly tag: 'section' | 'div';
  readonly sectionClass: string;
  readonly headClass?: string;
  readonly figureClass?: string;
  readonly bodyClass?: string;
  readonly bodyId: string;
  readonly open: boolean;
  readonly tooltip: string;
  /** Told after every click on the band. */
  readonly onToggle: (open: boolean) => void;
}

export interface PanelBand {
  readonly section: HTMLElement;
  readonly head: HTMLElement;
  readonly figure: HTMLElement;
  /** Shown only while the section is folded. */
  readonly summary: HTMLElement;
  readonly body: HTMLElement;
  /** Draws the fold without telling `onToggle`. */
  setOpen(open: boolean): void;
  /** A second line of the band's hint, which explains the figure. */
  setFigureHint(text: string): void;
}

/** A section of a side panel under its band, which names and folds it. The caller fills figure, summary and body. */
export function panelBand(options: PanelBandOptions): PanelBand {
  const section = el(options.tag, classes(options.sectionClass, 'pane-section'));
  section.dataset['section'] = options.id;
  const toggle = keyedButton('pane-band-toggle', options.title, `band:${options.bodyId}`);
  toggle.setAttribute('aria-controls', options.bodyId);
  const summary = el('span', 'pane-band-summary');
  const figure = el('span', classes(options.figureClass, 'pane-band-figure'));
  const caret = el('span', 'pane-band-caret');
  caret.ariaHidden = 'true';
  const head = el('div', classes(options.headClass, 'pane-band'));
  head.append(bandSign(options.id), append(el('h2', 'pane-band-title'), toggle), summary, figure, caret);
  const body = el('div', classes(options.bodyClass, 'pane-section-body'));
  body.id = options.bodyId;
  section.append(head, body);

  const setOpen = (open: boolean) => {
    section.classList.toggle('is-closed', !open);
    toggle.ariaExpanded = String(open);
  };
  setOpen(options.open);
  head.addEventListener('click', () => {
    const open = section.classList.contains('is-closed');
    setOpen(open);
    options.onToggle(open);
    hideTooltip();
  });

  let hint = options.tooltip;
  attachHint(head, () => hint);
  const setFigureHint = (text: string) => {
    hint = `${options.tooltip}\n${text}`;
  };
  return { section, head, figure, summary, body, setOpen, setFigureHint };
}

/** What a folded band says of its section: the first entries. */
export function summaryLine(parts: readonly string[], limit = 3): string {
  return parts.slice(0, limit).join(' · ');
}

function classes(own: string | undefined, common: string): string {
  return own ? `${own} ${common}` : common;
}

function bandSign(id: PanelBandOptions['id']): SVGSVGElement {
  const sign = svgEl('svg', { class: 'pane-band-icon', viewBox: '0 0 16 16', 'aria-hidden': 'true' });
  return append(sign, svgEl('path', { d: BAND_SIGNS[id] }));
}
