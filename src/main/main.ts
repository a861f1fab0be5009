import { setFlagsFromString } from 'node:v8';

// Everything that is loaded stays. The engine would take that for a busy program and grow its young heap to 32 MB, which
// then fills with garbage while the tracker rests. Afterwards real work may grow it as usual.
setFlagsFromString('--semi-space-growth-factor=1');
await import('./runMode.js');
setFlagsFromString('--semi-space-growth-factor=2');
