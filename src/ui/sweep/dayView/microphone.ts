import { MICROPHONE_SCRIPTS } from '../../../shared/sweep/dayView/microphone.js';
import { all, missing, offerScripts, one, textOf, titleOf, tooltipTextOf, whileFocused } from '../kit.js';
import { columnOf, LEGEND_HEAD_SELECTOR, SOURCE_CHIP_SELECTOR } from './dayKit.js';

offerScripts(MICROPHONE_SCRIPTS, {
  readStrips(text) {
    if (!one('#panel-heute')) return missing('the day view is missing');
    const strips = all('.band.mic', columnOf('aktiv')).map((strip) => ({
      from: minuteOf(strip.dataset['micBegin']),
      to: minuteOf(strip.dataset['micEnd']),
      ...whileFocused(strip, (tooltip) => ({ label: titleOf(tooltip), note: textOf(one('.tip-note', tooltip)) })),
    }));
    const entries = all(`${LEGEND_HEAD_SELECTOR}, ${SOURCE_CHIP_SELECTOR}, .legend-help .legend-symbol`);
    const mentions = entries.filter((entry) => textOf(entry).includes(text) || tooltipTextOf(entry).includes(text));
    return { ok: true, strips, mentions: mentions.length };
  },
});

function minuteOf(epochMs: string | undefined): number {
  const date = new Date(Number(epochMs));
  return Number.isNaN(date.getTime()) ? -1 : date.getHours() * 60 + date.getMinutes();
}
