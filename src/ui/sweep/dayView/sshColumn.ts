import { SSH_COLUMN_SCRIPTS } from '../../../shared/sweep/dayView/sshColumn.js';
import { all, offerScripts, one, textOf } from '../kit.js';
import { inDay } from './dayKit.js';

offerScripts(SSH_COLUMN_SCRIPTS, {
  column() {
    const column = inDay('.tl-col.is-ssh');
    const head = inDay('.tl-head .is-ssh .tl-head-label');
    if (!column || !head) return null;
    return {
      head: textOf(head),
      width: column.offsetWidth,
      bars: all('.bar.ssh', column).map((bar) => ({
        remote: bar.classList.contains('is-remote'),
        source: bar.dataset['sources'] ?? '',
        label: textOf(one('.bar-label', bar)),
        aria: bar.ariaLabel ?? '',
        height: bar.offsetHeight,
      })),
    };
  },
});
