import { connect } from 'node:net';
import { answerQuestions } from './syncWorker.js';

/** Sends a text to the socket of the running instance; answers whether it was taken. */
answerQuestions(({ socket, text }: { socket: string; text: string }): Promise<boolean> => {
  return new Promise((resolve) => {
    const connection = connect(socket);
    connection.on('error', () => resolve(false));
    connection.on('connect', () => connection.end(text, () => resolve(true)));
  });
});
