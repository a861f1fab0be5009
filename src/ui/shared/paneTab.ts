import { t } from '../../shared/i18n/texts.js';
import { keyedButton } from './focusKeys.js';
import { attachHint, hideTooltip } from './tooltip.js';

/** The tab on the edge of a right panel, which folds the panel away and back. `onToggle` gets the new state. */
export function buildPaneTab(
  className: string,
  isCollapsed: boolean,
  onToggle: (isCollapsed: boolean) => void,
): HTMLElement {
  const tab = keyedButton(`pane-tab ${className}`, '', 'pane-tab', () => {
    const collapses = tab.ariaExpanded === 'true';
    showState(tab, collapses);
    hideTooltip();
    onToggle(collapses);
  });
  showState(tab, isCollapsed);
  attachHint(tab, () => tab.ariaLabel ?? '');
  return tab;
}

function showState(tab: HTMLElement, isCollapsed: boolean): void {
  tab.ariaExpanded = String(!isCollapsed);
  tab.ariaLabel = isCollapsed
    ? t({ de: 'Seitenleiste einblenden', en: 'Show the side panel' })
    : t({ de: 'Seitenleiste ausblenden', en: 'Hide the side panel' });
}
