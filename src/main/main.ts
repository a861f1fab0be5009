import { setFlagsFromString } from 'node:v8';

// Everything that is loaded stays. The engine would take that for a busy program and grow its young heap to 32 MB, which
// then fills with garbage while the tracker rests.
setFlagsFromString('--semi-space-growth-factor=1');
const { startRunMode } = await import('./runMode.js');
// Real work may grow it as usual, and only with its usual flags does a thread start from the engine's code cache.
setFlagsFromString('--semi-space-growth-factor=2');
startRunMode(process.argv.slice(2));
