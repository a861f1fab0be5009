// Expressions that run in the main window's page. Each answers plain data, and false while what it needs is not drawn.

const json = JSON.stringify;
const ENTER = "new KeyboardEvent('keydown', { key: 'Enter', bubbles: true })";

/** Without it the mark of now would be caught at some point of its pulse. The page's own rules win unless told. */
export const SHOT_CSS = `
*, *::before, *::after { transition: none !important; animation: none !important; }
* { caret-color: transparent !important; }`;

export const BLUR_SCRIPT = 'document.activeElement?.blur()';

export const VIEWPORT_SCRIPT = '({ width: innerWidth, height: innerHeight })';

export const WEEK_BAR_SCRIPT = `(() => {
  const box = document.querySelector('#panel-heute .week-nav')?.getBoundingClientRect();
  if (!box?.width) return null;
  const [x, y, width, height] = [box.left, box.top, box.width, box.height].map(Math.round);
  return { x, y, width, height };
})()`;

export function hasSizeScript(width: number, height: number, slackPx: number): string {
  return `Math.abs(innerWidth - ${width}) <= ${slackPx} && Math.abs(innerHeight - ${height}) <= ${slackPx}`;
}

export function existsScript(selector: string, text?: string): string {
  return `${find(selector, text)} !== undefined`;
}

export function clickScript(selector: string, text?: string): string {
  return withElement(find(selector, text), 'element.click();');
}

/** With Enter the panel searches at once. */
export function detailsSearchScript(text: string): string {
  return withElement(
    find('#panel-heute .draft-search-input'),
    `element.value = ${json(text)};
    element.dispatchEvent(new Event('input', { bubbles: true }));
    element.dispatchEvent(${ENTER});`,
  );
}

export function scrollToCardScript(title: string): string {
  return withElement(
    find('#panel-auswertungen .ins-card-title', title),
    `(element.parentElement ?? element).scrollIntoView({ block: 'start' });`,
  );
}

/** Enter applies the period, and one that was taken is written back in the regional format. */
export function insightsRangeScript(from: string, to: string): string {
  return `(() => {
    const fields = document.querySelectorAll('#panel-auswertungen .ins-dates .date-input > input');
    if (fields.length !== 2) return false;
    fields[0].value = ${json(from)};
    fields[1].value = ${json(to)};
    fields[1].dispatchEvent(new Event('change', { bubbles: true }));
    fields[1].dispatchEvent(${ENTER});
    return fields[0].value !== ${json(from)};
  })()`;
}

/** The first such element, or the first of them that says this text. */
function find(selector: string, text?: string): string {
  const fits = text === undefined ? 'true' : `each.textContent.trim() === ${json(text)}`;
  return `[...document.querySelectorAll(${json(selector)})].find((each) => ${fits})`;
}

function withElement(element: string, statements: string): string {
  return `((element) => { if (!element) return false; ${statements} return true; })(${element})`;
}
