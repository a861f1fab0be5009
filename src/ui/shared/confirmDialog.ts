import { t } from '../../shared/i18n/texts.js';
import { append, el } from './elements.js';

/**
 * Asks a question in front of the whole page. Settles with true when the user agrees; Escape is a no. The shell answers
 * the browser's own dialogs itself, so a page cannot ask with those.
 */
export function askToConfirm(question: string, agree = 'OK'): Promise<boolean> {
  const dialog = el('dialog', 'confirm-dialog');
  const button = (className: string, text: string, isAgreed: boolean) => {
    const element = el('button', className, text);
    element.type = 'button';
    element.addEventListener('click', () => dialog.close(isAgreed ? 'agreed' : ''));
    return element;
  };
  const text = el('p', 'confirm-text', question);
  text.id = 'confirm-text';
  dialog.setAttribute('aria-labelledby', text.id);
  const cancel = button('btn', t({ de: 'Abbrechen', en: 'Cancel' }), false);
  append(dialog, text, append(el('div', 'confirm-actions'), cancel, button('btn btn-primary', agree, true)));
  document.body.append(dialog);
  dialog.showModal();
  return new Promise((resolve) => {
    dialog.addEventListener('close', () => {
      dialog.remove();
      resolve(dialog.returnValue === 'agreed');
    });
  });
}
