import { textInput } from './elements.js';

/** A field for `HH:MM`. The browser's own time field follows the language of the browser, not that of the user. */
export function timeInput(value = ''): HTMLInputElement {
  const input = textInput(value, 'hh:mm');
  input.className = 'time-input';
  input.maxLength = 8;
  input.autocomplete = 'off';
  return input;
}
