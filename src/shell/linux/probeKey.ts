import { answerQuestions } from '../common/syncWorker.js';
import { grabKey, type KeyGrab, releaseKey } from './keyGrab.js';
import { X11Display } from './x11Display.js';

const connection = X11Display.connect();

/** Tells whether a key is free, by taking it for a moment. */
answerQuestions(async (grab: KeyGrab): Promise<boolean> => {
  const display = await connection;
  if (!display) throw new Error('the display has gone');
  const free = await grabKey(display, grab);
  if (free) await releaseKey(display, grab);
  return free;
});
