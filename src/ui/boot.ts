import { applyPageLanguage } from './shared/pageLanguage.js';
import { translateStaticTexts } from './staticTexts.js';

try {
  await applyPageLanguage(tracker.getLocale());
  translateStaticTexts();
  const { App } = await import('./app.js');
  await new App().start();
} catch (error) {
  const { showFatal } = await import('./fatal.js');
  showFatal(error);
}
