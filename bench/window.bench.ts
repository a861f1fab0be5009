import { printRatio } from '../test/support/benchmark.js';
import { type PageOptions, PageStage } from '../test/support/pages.js';
import { trackerAnswers } from '../test/support/trackerAnswers.js';

const ROUNDS = 7;

const stage = new PageStage();

/** The shortest time until the page has drawn something of its own, with the browser running. */
async function openMs(options: PageOptions, drawn: string): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    const begin = performance.now();
    const page = await stage.open(options);
    await page.appears(drawn);
    times.push(performance.now() - begin);
  }
  return Math.min(...times);
}

try {
  const plain = await openMs({ page: '../../test/shell/page/index', answers: {} }, 'body');
  const full = await openMs({ answers: trackerAnswers() }, '.tab.is-active');
  printRatio('main window from the click to its first area', full, 'an empty window', plain, 3);
} finally {
  await stage.close();
}
