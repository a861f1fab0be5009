import { SPLITTER_SCRIPTS } from '../../../shared/sweep/dayView/splitter.js';
import { offerScripts, pressKey, storedText, widthOf } from '../kit.js';
import { inDay } from './dayKit.js';

const panelWidth = () => widthOf(inDay('.draft'));

offerScripts(SPLITTER_SCRIPTS, {
  widenAndReset() {
    const before = panelWidth();
    if (!pressKey(inDay('.draft-splitter'), 'ArrowLeft', { shiftKey: true })) return null;
    const wider = panelWidth();
    pressKey(inDay('.draft-splitter'), 'Home');
    return { before, wider, reset: panelWidth(), stored: storedText('ov.today.draftWidth.v1') };
  },
});
