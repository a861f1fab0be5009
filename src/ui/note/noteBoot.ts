import { applyPageLanguage } from '../shared/pageLanguage.js';

await applyPageLanguage(novletNote.getLocale());
const { startNoteForm } = await import('./noteForm.js');
startNoteForm();
