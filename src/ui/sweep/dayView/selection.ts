import { SELECTION_SCRIPTS } from '../../../shared/sweep/dayView/selection.js';
import { hook, missing, offerScripts, one } from '../kit.js';
import { allInDay, selectionHeader } from './dayKit.js';

offerScripts(SELECTION_SCRIPTS, {
  hasHook: () => typeof hook()?.selectMinutes === 'function',

  select(fromMinutes, toMinutes) {
    const day = hook();
    if (!day || !one('#panel-heute')) return missing('the test hook of the day view is missing');
    if (!day.selectMinutes(fromMinutes, toMinutes)) return missing('the day view refused the selection');
    return {
      ok: true,
      chips: allInDay('.draft-selection .chip').length,
      ranges: allInDay('.tl-selection .sel-range').length,
      dimmed: allInDay('.tl-selection .sel-dim').length,
      header: selectionHeader(),
    };
  },
});
