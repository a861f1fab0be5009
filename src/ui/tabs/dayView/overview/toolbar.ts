import { OVERVIEW_RASTERS, type OverviewRaster } from '../../../../shared/day/dayOverview.js';
import { t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { keyed, keyedButton } from '../../../shared/focusKeys.js';
import { iconButton } from '../../../shared/iconButtons.js';
import { attachHint } from '../../../shared/tooltip.js';
import { type OverviewLayout, writeOverviewLayout, writeOverviewRaster } from '../storedChoices.js';
import { openableRowKeys } from './ablauf.js';
import type { Sheet } from './sheet.js';

const LAYOUTS = [
  ['themen', { de: 'Themen', en: 'Topics' }],
  ['ablauf', { de: 'Ablauf', en: 'Timeline' }],
] as const;

export function toolbar(sheet: Sheet, layout: OverviewLayout): HTMLElement {
  return append(
    el('div', 'simple-controls'),
    layoutSwitch(sheet, layout),
    rasterSwitch(sheet),
    foldButtons(sheet, layout),
  );
}

function layoutSwitch(sheet: Sheet, shown: OverviewLayout): HTMLElement {
  return group(
    'segs simple-switch',
    t({ de: 'Form des Überblicks', en: 'Form of the overview' }),
    LAYOUTS.map(([layout, label]) =>
      segment(sheet, t(label), `layout:${layout}`, layout === shown, () => writeOverviewLayout(layout)),
    ),
  );
}

function rasterSwitch(sheet: Sheet): HTMLElement {
  const label = t({ de: 'Blöcke runden auf', en: 'Round the blocks to' });
  const segments = OVERVIEW_RASTERS.map((raster) => {
    const [text, hint] = rasterTexts(raster);
    const button = segment(sheet, text, `raster:${raster}`, raster === sheet.raster, () => writeOverviewRaster(raster));
    attachHint(button, hint);
    return button;
  });
  return append(el('div', 'simple-raster'), el('span', 'hint', label), group('segs simple-switch', label, segments));
}

function rasterTexts(raster: OverviewRaster): [text: string, hint: string] {
  return raster === 0
    ? [
        t({ de: 'Minutengenau', en: 'Minute-exact' }),
        t({ de: 'Minutengenau, wie berechnet', en: 'Minute-exact, as computed' }),
      ]
    : [`${raster} min`, t({ de: `Im Raster von ${raster} Minuten`, en: `In a raster of ${raster} minutes` })];
}

/** Null where nothing opens. */
function foldButtons(sheet: Sheet, layout: OverviewLayout): HTMLElement | null {
  const { folds, summary, view } = sheet;
  const [open, keys] =
    layout === 'themen'
      ? [folds.openTopics, summary.topics.map(({ key }) => key)]
      : [folds.openRows, openableRowKeys(sheet)];
  if (keys.length === 0) return null;
  const button = (className: string, path: string, label: string, change: () => void) => {
    const control = keyed(iconButton(path, label, className), className);
    control.addEventListener('click', () => {
      change();
      view.render();
    });
    return control;
  };
  return group('simple-folds', t({ de: 'Auf- und zuklappen', en: 'Expand and collapse' }), [
    button('simple-fold-open', 'M4 3.5l4 4 4-4M4 8.5l4 4 4-4', t({ de: 'Alle aufklappen', en: 'Expand all' }), () => {
      for (const key of keys) open.add(key);
    }),
    button('simple-fold-close', 'M4 7.5l4-4 4 4M4 12.5l4-4 4 4', t({ de: 'Alle zuklappen', en: 'Collapse all' }), () =>
      open.clear(),
    ),
  ]);
}

function segment({ view }: Sheet, text: string, focusKey: string, isPressed: boolean, store: () => void): HTMLElement {
  const button = keyedButton('seg', text, focusKey, () => {
    if (isPressed) return;
    store();
    view.render();
  });
  button.ariaPressed = String(isPressed);
  return button;
}

function group(className: string, label: string, controls: readonly HTMLElement[]): HTMLElement {
  const element = append(el('div', className), ...controls);
  element.role = 'group';
  element.ariaLabel = label;
  return element;
}
