import type { TimeRange } from '../../../shared/day/rangeSelection.js';
import { t } from '../../../shared/i18n/texts.js';
import type { TooltipContent } from '../../shared/tooltipContent.js';

// The last line of a tooltip says what a click does. An element without that click has no such line.

/** On every block that a click selects. */
export const SPAN_CLICK_NOTE = t({
  de: 'Klick: wählt den Zeitraum des Blocks, rechts gilt dann alles nur für ihn. Strg+Klick: zur Auswahl hinzufügen oder wieder herausnehmen.',
  en: 'Click: selects the time of the block, and everything on the right applies to it alone. Ctrl+click: adds it to the selection or takes it out again.',
});

/** On a row or bar of the right panel that marks its time on the axis. */
export const PANEL_CLICK_NOTE = t({
  de: 'Klick: markiert in der Zeitachse, wann es war; ein zweiter Klick nimmt die Markierung wieder weg.',
  en: 'Click: marks on the axis when it was; a second click takes the mark off again.',
});

/** On a network that was only in reach. */
export const WIFI_FILTER_CLICK_NOTE = t({
  de: 'Klick: hebt die Balken dieses Netzes hervor; ein zweiter Klick hebt das wieder auf.',
  en: 'Click: highlights the bars of this network; a second click lifts it again.',
});

export const LEGEND_CLICK_NOTE = t({
  de: 'Klick: hebt nur diesen Eintrag in seiner Spur hervor; ein zweiter Klick oder Escape hebt das wieder auf.',
  en: 'Click: highlights this entry alone in its track; a second click or Escape lifts it again.',
});

/** Closes the tooltip of a block; a click on one without length selects nothing. */
export function withSpanClickNote(content: TooltipContent, { beginMs, endMs }: TimeRange): TooltipContent {
  if (endMs <= beginMs) return content;
  return { ...content, footnotes: [...(content.footnotes ?? []), SPAN_CLICK_NOTE] };
}

/** The footnote of a row of the right panel, when it has a time to mark. */
export function panelClickNote(ranges: readonly TimeRange[]): Pick<TooltipContent, 'footnotes'> {
  return ranges.length > 0 ? { footnotes: [PANEL_CLICK_NOTE] } : {};
}
