import { WORDMARK_SCRIPTS } from '../../../shared/sweep/areas/wordmark.js';
import { frames, offerScripts, one, widthOf } from '../kit.js';
import { loads } from './areaKit.js';

const OVERHANG_PX = 1;
const SPARE_PX = 4;

offerScripts(WORDMARK_SCRIPTS, {
  async measure(scope) {
    const strip = one(scope);
    const logo = one<HTMLImageElement>('.wordmark-logo', strip);
    if (!logo) return { drawn: false, wordFits: false };
    const drawn = (await loads(logo)) && widthOf(logo) > 0 && widthOf(one('.wordmark-product', strip)) > 0;
    const word = one('.wordmark-word', strip);
    return { drawn, wordFits: word === null || (await fits(word)) };
  },
});

async function fits(word: HTMLElement): Promise<boolean> {
  await document.fonts.ready;
  await frames();
  const parts = [one('svg', word), one('svg text', word), word.nextElementSibling];
  const [drawing, text, next] = parts.map((part) => part?.getBoundingClientRect());
  if (!drawing) return true;
  if (!text || text.width === 0) return false;
  const isAsWide = text.right <= drawing.right + OVERHANG_PX && drawing.width <= text.width + SPARE_PX;
  return isAsWide && (!next || drawing.right <= next.left);
}
