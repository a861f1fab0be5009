import { type RowLimitSpec, rowLimitLine, stepRowLimit } from '../../../../shared/day/rowLimit.js';
import { formatCount } from '../../../../shared/i18n/formatters.js';
import { type BilingualFormat, type BilingualText, t, tf } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { keyedButton } from '../../../shared/focusKeys.js';
import type { PanelBand } from '../../../shared/panelBand.js';
import { attachHint } from '../../../shared/tooltip.js';
import { PANEL_WHEEL_STEP_DELTA } from '../constants.js';

// Showing more or less of a section: by Ctrl and the wheel, or by the line under its list.

/** More, or fewer. */
export type StepDirection = 1 | -1;

/** How a list names its rows. */
export interface RowLimitTexts {
  readonly part: BilingualFormat<[shown: string, total: string]>;
  readonly all: BilingualFormat<[total: string]>;
  /** What one step adds, without its number. */
  readonly stepped: BilingualText;
}

export interface LimitLineSpec {
  /** Tells its steps from those of the other lines. */
  readonly focusKey: string;
  readonly className?: string;
  readonly moreHint: string;
  readonly fewerHint: string;
  readonly onStep: (direction: StepDirection) => void;
}

export interface LimitLineState {
  /** The words before the two steps. */
  readonly text: string;
  readonly more: boolean;
  readonly fewer: boolean;
}

export interface LimitLine {
  readonly node: HTMLElement;
  update(state: LimitLineState): void;
}

/** How many rows one list shows, from day to day and from start to start. */
export class RowLimit {
  constructor(
    private readonly texts: RowLimitTexts,
    private readonly spec: RowLimitSpec,
    private limit: number,
    private readonly store: (limit: number) => void,
  ) {}

  /** Puts the line at the foot of a section and has its list shown, now and after every step. */
  wire({ section, body }: PanelBand, total: number, show: (limit: number) => void): void {
    const { texts, spec } = this;
    const apply = () => {
      show(this.limit);
      line.update(rowLimitState(texts, this.limit, total, spec));
    };
    const onStep = (direction: StepDirection) => {
      const next = stepRowLimit(this.limit, total, direction, spec);
      if (next === this.limit) return;
      this.limit = next;
      this.store(next);
      apply();
    };
    const line = limitLine({ focusKey: body.id, ...rowLimitHints(texts, spec.step), onStep });
    body.append(line.node);
    if (total > spec.min) wireCtrlWheel(section, onStep);
    apply();
  }
}

/** One step for a notch of a mouse wheel, or for as much of a touchpad's many small turns. */
export function wireCtrlWheel(target: HTMLElement, onStep: (direction: StepDirection) => void): void {
  let turn = 0;
  const hear = (event: WheelEvent) => {
    // A prevented default says that an element further inside took it.
    if (!event.ctrlKey || event.defaultPrevented || target.closest('.pane-section.is-closed')) return;
    event.preventDefault();
    turn = Math.sign(event.deltaY) === Math.sign(turn) ? turn + event.deltaY : event.deltaY;
    if (Math.abs(turn) < PANEL_WHEEL_STEP_DELTA) return;
    const direction = turn < 0 ? 1 : -1;
    turn = 0;
    onStep(direction);
  };
  target.addEventListener('wheel', hear, { passive: false });
}

/** Built once and then updated, so that a step keeps the focus. */
export function limitLine({ focusKey, className = '', moreHint, fewerHint, onStep }: LimitLineSpec): LimitLine {
  const step = (name: string, label: BilingualText, hint: string, direction: StepDirection) => {
    const button = keyedButton('panel-limit-step btn-link', t(label), `${name}:${focusKey}`, () => onStep(direction));
    button.dataset['step'] = name;
    attachHint(button, hint);
    return button;
  };
  const text = el('span', 'panel-limit-text');
  const more = step('more', { de: 'mehr', en: 'more' }, moreHint, 1);
  const or = el('span', '', t({ de: ' oder ', en: ' or ' }));
  const fewer = step('fewer', { de: 'weniger', en: 'fewer' }, fewerHint, -1);
  const node = append(el('p', `hint panel-limit ${className}`.trim()), text, more, or, fewer);
  return {
    node,
    update(state) {
      const focused = document.activeElement;
      node.hidden = !state.more && !state.fewer;
      node.classList.toggle('is-all', !state.more);
      text.textContent = state.text;
      more.hidden = !state.more;
      or.hidden = !state.more;
      fewer.disabled = !state.fewer;
      if (focused === more && !state.more) fewer.focus();
      if (focused === fewer && !state.fewer) more.focus();
    },
  };
}

function rowLimitHints({ stepped }: RowLimitTexts, step: number): Pick<LimitLineSpec, 'moreHint' | 'fewerHint'> {
  const [count, rows] = [formatCount(step), t(stepped)];
  return {
    moreHint: t({
      de: `${count} ${rows} mehr anzeigen (oder Strg + Mausrad nach oben)`,
      en: `Show ${count} more ${rows} (or Ctrl + mouse wheel up)`,
    }),
    fewerHint: t({
      de: `${count} ${rows} weniger anzeigen (oder Strg + Mausrad nach unten)`,
      en: `Show ${count} fewer ${rows} (or Ctrl + mouse wheel down)`,
    }),
  };
}

function rowLimitState(texts: RowLimitTexts, limit: number, total: number, spec: RowLimitSpec): LimitLineState {
  const { shown, more, fewer } = rowLimitLine(limit, total, spec);
  const wheel = t({ de: 'Strg + Mausrad zeigt ', en: 'Ctrl + mouse wheel shows ' });
  const text = more
    ? `${tf(texts.part, formatCount(shown), formatCount(total))} · ${wheel}`
    : `${tf(texts.all, formatCount(total))} · `;
  return { text, more, fewer };
}
