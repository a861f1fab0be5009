import { applyPageLanguage } from '../shared/pageLanguage.js';

const init = novletPairing.getInit();
await applyPageLanguage(init.then(({ locale }) => locale));
const { PromptPage } = await import('./promptPage.js');
new PromptPage().start(await init.catch(() => null));
