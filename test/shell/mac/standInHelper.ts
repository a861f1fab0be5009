// Stands in for the helper. In the folder on its command line it notes the commands it gets, and says whatever is
// added to the file `events`.
import { appendFileSync, readFileSync, writeFileSync } from 'node:fs';

const [folder] = process.argv.slice(2);
writeFileSync(`${folder}/commands`, '');
writeFileSync(`${folder}/pid`, String(process.pid));
process.stdin.on('data', (lines) => appendFileSync(`${folder}/commands`, lines)).on('end', () => process.exit());

let saidLength = 0;
setInterval(() => {
  const events = readFileSync(`${folder}/events`);
  process.stdout.write(events.subarray(saidLength));
  saidLength = events.length;
  // A sign of life that changes nothing.
  if (events.at(-1) === 10) process.stdout.write('{"event":"menu","id":0}\n');
}, 10);
