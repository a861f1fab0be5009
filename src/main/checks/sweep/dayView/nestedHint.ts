import { NESTED_HINT_SCRIPTS, type TooltipState } from '../../../../shared/sweep/dayView/nestedHint.js';
import { parkPointer } from '../input.js';
import type { Rule, Sweep } from '../sweep.js';
import { cutLine, json } from '../wording.js';

/** The tooltip of a row gives way to the hint of a control in it, and comes back. */
export async function probeNestedHint(sweep: Sweep): Promise<void> {
  if (sweep.isGoneBefore('the nested hint was checked')) return;
  await parkPointer(sweep);
  // The script holds on to a row for more than a second.
  await sweep.openTab('heute');
  const answer = await sweep.scripts(NESTED_HINT_SCRIPTS).crossCaret();
  const steps = sweep.measured(answer, 'nested hint', 'the renderer did not answer')?.steps;
  if (!steps) return;
  const { row, onCaret, backEarly, afterDelay, hint, back, gone } = steps;
  const expectations: Rule[] = [
    [isOfRow(row), 'the row shows its tooltip with its click line'],
    [!onCaret.open, 'the row tooltip closes at once when the pointer is on the caret'],
    [isOfRow(backEarly), 'leaving the caret before the delay brings the row tooltip back'],
    [isOfRow(afterDelay), 'a hint left before its delay never opens'],
    [isOfCaret(hint), 'the caret shows its own hint after the delay'],
    [isOfRow(back), 'leaving the caret after its hint brings the row tooltip back'],
    [!gone.open && gone.describes === '', 'leaving the row closes the box and nothing points to it any more'],
  ];
  sweep.expect(expectations.map(([holds, what]) => [holds, cutLine(`nested hint: ${what} fails - ${json(steps)}`)]));
}

function isOfRow({ open, hint, text, describes }: TooltipState): boolean {
  return open && !hint && text.includes('Klick') && describes === 'row';
}

function isOfCaret({ open, hint, text, describes }: TooltipState): boolean {
  return open && hint && /aufklappen|zuklappen/.test(text) && describes === 'caret';
}
