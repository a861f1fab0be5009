import type { UiDay } from '../../../../shared/bridge/day.js';
import type { HintSource } from '../../../../shared/day/emptyHint.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import type { DayModel } from '../../../shared/dayModel.js';
import { el } from '../../../shared/elements.js';
import type { DayViewHost } from '../contract.js';
import { emptyHintParagraph } from '../emptyNotes.js';
import type { RenderCounters } from '../viewState.js';
import type { PanelFolds } from './panelFolds.js';

/** One box of the right panel. It lives as long as the view and keeps what has to outlive a rebuild. */
export interface PanelSection {
  /** Null leaves the box out. */
  build(draw: PanelDraw): HTMLElement | null;
}

/** What one rebuild of the panel hands its sections. */
export interface PanelDraw {
  readonly view: DayViewHost;
  readonly day: UiDay;
  readonly model: DayModel;
  readonly counters: RenderCounters;
  readonly folds: PanelFolds;
  readonly isSearching: boolean;
  readonly hasSelection: boolean;
}

/** Why a section has nothing to show: the search found nothing, the selection holds nothing, or the day. */
export interface EmptyTexts {
  readonly search: BilingualText;
  readonly selection: BilingualText;
  readonly day: HintSource | BilingualText;
}

export function emptySection({ view, isSearching, hasSelection }: PanelDraw, texts: EmptyTexts): HTMLElement {
  const scoped = hasSelection ? texts.selection : texts.day;
  const reason = isSearching ? texts.search : scoped;
  return typeof reason === 'string'
    ? emptyHintParagraph(view.emptyHint(reason), view.onOpenSettings)
    : el('p', 'hint', t(reason));
}
