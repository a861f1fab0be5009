import type { StagedPage } from '../support/pages.js';

/** Settles when the board shows that element. */
export async function openAgents(page: StagedPage, selector = '.agents-privacy'): Promise<void> {
  await page.appears('.tab.is-active');
  await page.run(() => document.getElementById('tabbutton-agenten')?.click());
  await page.appears(selector);
}
