import { NO_CODEX_DAY_SCRIPTS } from '../../../shared/sweep/dayView/noCodexDay.js';
import { missing, offerScripts, textOf, widthOf } from '../kit.js';
import { allInDay, columnOf, inDay, kindOf, legendHeads, misalignedTracks } from './dayKit.js';

offerScripts(NO_CODEX_DAY_SCRIPTS, {
  tracks() {
    if (!inDay('.tl-head') || !inDay('.tl-body')) return missing('the day view has no timeline');
    const headOrder = allInDay('.tl-head > :not(.is-zeit)').map(kindOf);
    const claude = columnOf('claude');
    return {
      ok: true,
      width: innerWidth,
      title: inDay('.week-day[aria-pressed="true"]')?.dataset['dayKey'] ?? '',
      codexHeads: allInDay('.tl-head .is-codex').length,
      codexColumns: allInDay('.tl-body .tl-col.is-codex').length,
      codexLegend: legendHeads('codex').length,
      codexChips: allInDay('.chip').filter((chip) => textOf(chip).includes('Codex')).length,
      claudeMinPx: claude ? Number.parseFloat(getComputedStyle(claude).minWidth) || 0 : -1,
      claudeWidth: widthOf(claude),
      misaligned: misalignedTracks(headOrder),
      headOrder,
      columnOrder: allInDay('.tl-body > .tl-col').map(kindOf),
    };
  },
});
