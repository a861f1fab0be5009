import { applyPageLanguage } from '../shared/pageLanguage.js';

const draft = novletNote.getDraft().catch(() => '');
await applyPageLanguage(novletNote.getLocale());
const { startNoteForm } = await import('./noteForm.js');
startNoteForm(await draft);
