import { PINNED_COLOUR_SCRIPTS } from '../../../shared/sweep/areas/pinnedColours.js';
import { allInDay, colourOf, legendKeyOf } from '../dayView/dayKit.js';
import { all, click, missing, offerScripts, one, textOf, typeInto } from '../kit.js';

const FOLDER_PREFIX = 'Ordner ';

const popover = () => one('#colour-popover');
const pinRows = () => all('#panel-einstellungen .colour-pin');
const contextKeyOf = ({ dataset }: HTMLElement) => dataset['contextKey'] ?? '';

offerScripts(PINNED_COLOUR_SCRIPTS, {
  openPopover(contextKey) {
    const button = allInDay('.tl-body .fenster-band > .swatch-button').find(
      (each) => contextKeyOf(each) === contextKey,
    );
    if (!button) return missing(`no band has a colour button for ${contextKey}`);
    button.click();
    if (!popover()) return missing('the colour popover did not open');
    return {
      ok: true,
      label: popover()?.ariaLabel ?? '',
      choices: all('.colour-choice', popover()).length,
      labelled: all('.colour-choice, .colour-hex, .colour-picker', popover()).every(({ ariaLabel }) => ariaLabel),
      buttonLabel: button.ariaLabel ?? '',
    };
  },

  typeFreeColour(hex) {
    typeInto(one<HTMLInputElement>('.colour-hex', popover()), hex);
    return textOf(one('.colour-hint', popover()));
  },

  snapshot() {
    if (!one('#panel-heute')) return null;
    const marks = allInDay('.tl-col.is-git .mark');
    const folderBars = allInDay('.tl-col.is-dateien .tl-sub.is-files-col[data-level="1"] .bar.folder:not(.is-burst)');
    return {
      contexts: coloursBy(legendKeyOf, marks.toReversed()),
      claude: coloursBy(legendKeyOf, allInDay('.tl-col.is-claude .bar.session')),
      git: marks.map((mark) => ({ key: legendKeyOf(mark), colour: colourOf(mark) })),
      folders: coloursBy(folderNameOf, folderBars.toReversed()),
      rootK0: getComputedStyle(document.documentElement).getPropertyValue('--k0').trim(),
    };
  },

  settingsRows: () =>
    pinRows().map((row) => {
      const parts = ['label', 'value', 'hint'].map((part) => textOf(one(`.colour-pin-${part}`, row)));
      return [contextKeyOf(row), ...parts].join(' | ');
    }),
  settingsKeys: () => pinRows().map(contextKeyOf),
  resetInSettings: (contextKey) =>
    click(one('button', pinRows().find((row) => contextKeyOf(row) === contextKey) ?? null)),
  settingsSayNoPins: () => one('#panel-einstellungen .colour-settings .empty') !== null && pinRows().length === 0,
});

/** Of several with one key the last counts. */
function coloursBy(keyOf: (element: HTMLElement) => string, elements: readonly HTMLElement[]): Record<string, string> {
  return Object.fromEntries(elements.filter(keyOf).map((element) => [keyOf(element), colourOf(element)]));
}

function folderNameOf({ ariaLabel }: HTMLElement): string {
  return ariaLabel?.startsWith(FOLDER_PREFIX) ? ariaLabel.slice(FOLDER_PREFIX.length) : '';
}
