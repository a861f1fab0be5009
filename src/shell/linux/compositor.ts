import { connect } from 'node:net';
import path from 'node:path';
import type { Off } from '../contract.js';

/** Tells when the Wayland compositor of this session ends. It says nothing to a client that asks nothing. */
export function onCompositorGone(run: () => void): Off {
  const { XDG_RUNTIME_DIR = '', WAYLAND_DISPLAY = '' } = process.env;
  const socket = connect(path.resolve(XDG_RUNTIME_DIR, WAYLAND_DISPLAY)).unref().resume();
  // One that was never there has not ended.
  socket.on('connect', () => socket.on('close', run));
  socket.on('error', () => {});
  return () => socket.off('close', run).destroy();
}
