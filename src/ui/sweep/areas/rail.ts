import { RAIL_SCRIPTS } from '../../../shared/sweep/areas/rail.js';
import { all, click, frames, offerScripts, one, storedText, textOf, waitUntil, withText } from '../kit.js';
import { isShown, liesInRail, loads } from './areaKit.js';

/** Two lines would be higher. */
const ONE_LINE_PX = 30;

const hint = () => one('.rail .rail-hint');
const isHintHidden = () => !isShown(hint());
const recordingCard = () => one('.rail .rec-card');
const updateLine = () => one('.rail button.rail-meta');
const updateMenu = () => one('#rail-update-menu');
const boxOf = (element: Element) => element.getBoundingClientRect();

offerScripts(RAIL_SCRIPTS, {
  async calendarHint() {
    const shown = await waitUntil(() => isShown(hint()));
    const [card, recording] = [hint(), recordingCard()];
    if (!card || !recording) return null;
    const logo = one<HTMLImageElement>('img.rail-hint-logo', card);
    return {
      shown,
      title: textOf(one('.rail-hint-title', card)),
      buttons: all('button', card).map((button) => button.ariaLabel ?? textOf(button)),
      logoDrawn: logo !== null && (await loads(logo)),
      aboveRecording: card.nextElementSibling === recording && boxOf(card).bottom <= boxOf(recording).top,
      insideRail: liesInRail(card),
      linkFits: linkFits(card),
    };
  },

  async pairFromHint() {
    const isInPairing = () => one('#tabbutton-koppeln[aria-current="page"]') !== null;
    if (click(withText('button', 'Kalender koppeln', hint()))) await waitUntil(() => isInPairing() && isHintHidden());
    return { koppeln: isInPairing(), hintHidden: isHintHidden() };
  },

  hintHides: () => waitUntil(isHintHidden),

  async dismissHint() {
    const shownBefore = await waitUntil(() => isShown(hint()));
    const close = one('.rail-hint-close', hint());
    close?.focus();
    click(close);
    const stored = storedText('ov.calendarHint.dismissed.v1');
    return { shownBefore, hidden: isHintHidden(), stored, focused: document.activeElement?.id ?? '' };
  },

  realUpdate: () => tracker.getUpdateStatus(),

  async openUpdateMenu() {
    const [rail, line, menu, recording] = [one('.rail'), updateLine(), updateMenu(), recordingCard()];
    const card = one('.rail-update-card', rail);
    if (!rail || !line || !menu || !card || !recording) return null;
    line.focus();
    line.click();
    await frames();
    const action = one<HTMLButtonElement>('button.rail-update-item', menu);
    const preview = one<HTMLInputElement>('input[type="checkbox"]', menu);
    return {
      line: textOf(one('.rail-update-text', line)),
      warn: isShown(one('.rail-update-warn', line)),
      bar: isShown(one('.rail-update-bar', line)),
      card: {
        shown: isShown(card),
        title: textOf(one('.rail-update-card-title', card)),
        button: textOf(one('button', card)),
        betweenRecordingAndLine: boxOf(card).top >= boxOf(recording).bottom && boxOf(card).bottom <= boxOf(line).top,
        insideRail: liesInRail(card),
      },
      menu: {
        opened: menu.matches(':popover-open'),
        action: isShown(action) ? textOf(action) : null,
        actionDisabled: action?.disabled ?? false,
        previewDisabled: preview && isShown(preview) ? preview.disabled : null,
        info: textOf(one('.rail-update-info', menu)),
        overPage: boxOf(menu).bottom <= boxOf(line).top && boxOf(menu).right > boxOf(rail).right,
      },
    };
  },

  async closeUpdateMenu() {
    one('#rail-update-menu:popover-open')?.hidePopover();
    await frames();
    return { closes: !isShown(updateMenu()), focusBack: document.activeElement === updateLine() };
  },
});

function linkFits(card: HTMLElement): boolean {
  const [link, icon] = [one('.rail-hint-link', card), one('.rail-hint-link svg', card)];
  if (!link || !icon) return false;
  const { top, right, bottom, height } = boxOf(link);
  return right <= boxOf(card).right && boxOf(icon).top < bottom && boxOf(icon).bottom > top && height < ONE_LINE_PX;
}
