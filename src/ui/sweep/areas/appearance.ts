import { APPEARANCE_SCRIPTS, type PageText } from '../../../shared/sweep/areas/appearance.js';
import { all, frames, mouse, offerScripts, one, textOf, textsOf, tooltipTextOf, waitUntil } from '../kit.js';

const SPOKEN_ATTRIBUTES = ['aria-label', 'aria-description', 'title', 'placeholder', 'alt'];
/** The page has only just begun to load its modules. */
const REOPEN_LIMIT_MS = 10_000;

offerScripts(APPEARANCE_SCRIPTS, {
  async shownTexts() {
    const folds = all<HTMLDetailsElement>('details:not([open])');
    for (const fold of folds) fold.open = true;
    // A fold may fill itself only when it opens.
    if (folds.length > 0) await frames();
    return [...visibleTexts(), ...spokenAttributes(), ['document.title', document.title]];
  },

  tooltipLines(tab) {
    const [area, box] = [one(`#panel-${tab}`), one('#tooltip')];
    if (!area || !box) return null;
    const lines = new Set<string>();
    for (const element of all<Element>('*', area).filter((each) => each.checkVisibility())) {
      box.hidden = true;
      mouse(element, 'mouseenter');
      // A hint opens only after a rest, so it is asked for its words.
      const said = box.hidden ? tooltipTextOf(element).split('\n') : [...textNodes(box)].map(textOf);
      for (const line of said) lines.add(line);
      mouse(element, 'mouseleave');
    }
    box.hidden = true;
    return [...lines].map((line) => ['tooltip', line]);
  },

  async afterReload() {
    const inSettings = (selector: string) => one(`#panel-einstellungen:not([hidden]) ${selector}`);
    // The settings draw their first card before the one that the reload asked for.
    await waitUntil(() => inSettings('[data-settings="appearance"]'), REOPEN_LIMIT_MS);
    return {
      lang: document.documentElement.lang,
      tabLabels: textsOf('.rail .tab .tab-label'),
      card: inSettings('[data-settings]')?.dataset['settings'] ?? '',
      navCurrent: inSettings('.nav-item[aria-current="true"]')?.dataset['section'] ?? '',
      saveButton: textOf(inSettings('.settings-bar .btn-primary')),
    };
  },

  theme() {
    const main = one('main');
    return {
      dark: matchMedia('(prefers-color-scheme: dark)').matches,
      bgToken: getComputedStyle(document.documentElement).getPropertyValue('--bg').trim(),
      mainBackground: main ? getComputedStyle(main).backgroundColor : '',
    };
  },
});

function* visibleTexts(): Generator<PageText> {
  for (const node of textNodes(document.body)) {
    if (hostOf(node.parentElement)?.checkVisibility()) yield ['text', textOf(node)];
  }
}

function* textNodes(root: Node): Generator<Node> {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) yield walker.currentNode;
}

/** An option and the title of a drawing are never drawn by themselves. */
function hostOf(parent: Element | null): Element | null {
  if (parent instanceof HTMLOptionElement) return parent.closest('select');
  return parent instanceof SVGTitleElement ? parent.parentElement : parent;
}

function* spokenAttributes(): Generator<PageText> {
  for (const name of SPOKEN_ATTRIBUTES) {
    for (const element of all(`body [${name}]:not([hidden], [hidden] *)`))
      yield [name, element.getAttribute(name) ?? ''];
  }
}
