import { dayKeyOf } from '../../../shared/i18n/formatters.js';
import { INSIGHTS_SCRIPTS } from '../../../shared/sweep/areas/insights.js';
import { all, click, offerScripts, one, pressKey, textOf, widthOf } from '../kit.js';
import { isShown } from './areaKit.js';

/** More than any window needs to bring the panel down to its least width. */
const NARROWING_PRESSES = 20;

const area = () => one('#panel-auswertungen');
const pane = () => one('.ins-pane', area());
const paneTab = () => one('.ins-pane-tab', area());
const hasQuestionBox = () => one('.simple-ask', pane()) !== null;
const limitNote = () => textOf(one('.ins-brain-limit', pane()));
const clickPreset = (preset: string) => click(one(`[data-preset="${preset}"]`, area()));

offerScripts(INSIGHTS_SCRIPTS, {
  tryYesterday() {
    if (!clickPreset('yesterday')) return null;
    const yesterday = new Date();
    yesterday.setDate(yesterday.getDate() - 1);
    const [from = '', to = ''] = all<HTMLInputElement>('.ins-dates input[type="date"]', area()).map(
      ({ value }) => value,
    );
    const oneDay = {
      expected: dayKeyOf(yesterday.getTime()),
      from,
      to,
      pressed: all('[data-preset][aria-pressed="true"]', area()).map(({ dataset }) => dataset['preset'] ?? ''),
      weekend: [0, 6].includes(yesterday.getDay()),
      weekendDisabled: one('.ins-weekend-toggle input:disabled', area()) !== null,
      brainAsksForOneDay: hasQuestionBox() && limitNote() === '',
    };
    clickPreset('last-8-weeks');
    return { ...oneDay, brainLimitedForEightWeeks: !hasQuestionBox() && limitNote().includes(' 31 ') };
  },

  tryPane() {
    if (!pane() || !paneTab()) return null;
    const before = isShown(pane());
    click(paneTab());
    const folded = { paneShown: isShown(pane()), tabOnScreen: isOnScreen(paneTab()) };
    click(paneTab());
    return { before, folded, after: isShown(pane()), gap: gapBesidePane(), ...tryEdge() };
  },

  clickDashboard(index) {
    const entry = all('.ins-nav-item', area())[index];
    return click(entry) ? textOf(one('.ins-nav-name', entry)) : null;
  },
});

function isOnScreen(element: Element | null): boolean {
  if (!element) return false;
  const { left, top, right, bottom, width, height } = element.getBoundingClientRect();
  return width > 0 && height > 0 && left >= 0 && top >= 0 && right <= innerWidth && bottom <= innerHeight;
}

function gapBesidePane(): number {
  const [frame, body] = ['.ins-pane-frame', '.ins-body'].map((part) => one(part, area())?.getBoundingClientRect());
  return frame && body ? Math.round(frame.left - body.right) : -1;
}

function tryEdge() {
  const press = (key: string, shiftKey = false) =>
    pressKey(one('.ins-pane-frame > .draft-splitter', area()), key, { shiftKey });
  const automatic = widthOf(pane());
  if (!press('ArrowLeft')) return { widened: 0, restored: false, narrowest: 0 };
  const widened = Math.round(widthOf(pane()) - automatic);
  press('Home');
  const restored = Math.abs(widthOf(pane()) - automatic) <= 1;
  for (let presses = 0; presses < NARROWING_PRESSES; presses++) press('ArrowRight', true);
  const narrowest = Math.round(widthOf(pane()));
  press('Home');
  return { widened, restored, narrowest };
}
