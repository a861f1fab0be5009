// The thread for long computations: everything it needs is in the request.
import { parentPort } from 'node:worker_threads';
import { errorText } from '../../shared/base/text.js';
import { compute, type WorkerMessage, type WorkerRequest } from './computations.js';

const port = parentPort;
if (port === null) throw new Error('the compute worker runs only as a thread');

port.on('message', ({ id, computation }: WorkerRequest) => say(answer(id, computation)));
say({ ready: true });

function answer(id: number, computation: WorkerRequest['computation']): WorkerMessage {
  try {
    return { id, ok: true, result: compute(computation) };
  } catch (error) {
    return { id, ok: false, message: errorText(error) };
  }
}

function say(message: WorkerMessage): void {
  port?.postMessage(message);
}
