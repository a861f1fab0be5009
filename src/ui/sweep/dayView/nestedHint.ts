import { NESTED_HINT_SCRIPTS, type TooltipState } from '../../../shared/sweep/dayView/nestedHint.js';
import { missing, offerScripts, one, pause } from '../kit.js';
import { inDay } from './dayKit.js';

/** Longer than a hint takes to open under a resting pointer. */
const NESTED_HINT_WAIT_MS = 700;
const INSET_PX = 4;

offerScripts(NESTED_HINT_SCRIPTS, {
  async crossCaret() {
    const box = one('#tooltip');
    const caret = inDay('.ftree-row button.ftree-caret');
    const row = caret?.closest('.ftree-row');
    if (!box || !caret || !row) return missing('no row of the Dateien tree with a caret, or no shared tooltip');
    const { left, top } = row.getBoundingClientRect();
    const read = (): TooltipState => ({
      open: !box.hidden,
      hint: box.classList.contains('is-hint'),
      text: box.textContent,
      describes: isDescribed(row) ? 'row' : isDescribed(caret) ? 'caret' : '',
    });
    const cross = (type: 'mouseenter' | 'mouseleave', target: Element) => {
      const relatedTarget = target === row ? document.body : row;
      target.dispatchEvent(new MouseEvent(type, { clientX: left + INSET_PX, clientY: top + INSET_PX, relatedTarget }));
      return read();
    };

    const early = {
      row: cross('mouseenter', row),
      onCaret: cross('mouseenter', caret),
      backEarly: cross('mouseleave', caret),
    };
    await pause(NESTED_HINT_WAIT_MS);
    const afterDelay = read();
    cross('mouseenter', caret);
    await pause(NESTED_HINT_WAIT_MS);
    const late = { hint: read(), back: cross('mouseleave', caret), gone: cross('mouseleave', row) };
    return { ok: true, steps: { ...early, afterDelay, ...late } };
  },
});

function isDescribed(element: Element): boolean {
  return element.matches('[aria-describedby~="tooltip"]');
}
