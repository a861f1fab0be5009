import assert from 'node:assert/strict';
import { EventEmitter, once } from 'node:events';
import { createServer, type Socket } from 'node:net';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { watchPauses } from '../../../src/shell/linux/waylandIdle.js';
import { tempFolder } from '../../support/tempFolder.js';
import { setEnvironment } from './privateBus.js';

const REGISTRY = 2;
const LISTED = 3;
const NOTIFICATION = 6;
const IDLED = 0;
const RESUMED = 1;

function message(object: number, code: number, body = Buffer.alloc(0)): Buffer {
  const header = Buffer.alloc(8);
  header.writeUInt32LE(object, 0);
  header.writeUInt16LE(code, 4);
  header.writeUInt16LE(8 + body.length, 6);
  return Buffer.concat([header, body]);
}

/** What a compositor says of one thing it offers: number, counted and padded name, version. */
function offer(number: number, name: string, version: number): Buffer {
  const body = Buffer.alloc(12 + Math.ceil((name.length + 1) / 4) * 4);
  body.writeUInt32LE(number, 0);
  body.writeUInt32LE(name.length + 1, 4);
  body.write(name, 8);
  body.writeUInt32LE(version, body.length - 4);
  return message(REGISTRY, 0, body);
}

/** Starts a compositor with these offers; settles with the connection of its client. */
async function compositor(t: TestContext, offers: readonly Buffer[]): Promise<{ client: Promise<Socket> }> {
  const folder = tempFolder(t);
  setEnvironment(t, { XDG_RUNTIME_DIR: folder, WAYLAND_DISPLAY: 'wayland-7' });
  const server = createServer((socket) => {
    socket.write(Buffer.concat([...offers, message(LISTED, 0, Buffer.alloc(4))]));
    t.after(() => socket.destroy());
  });
  t.after(() => server.close());
  const client = once(server, 'connection').then(([socket]) => socket as Socket);
  await once(server.listen(path.join(folder, 'wayland-7')), 'listening');
  return { client };
}

// Request 2 or 0 of object 5, in 20 bytes: a new object 6, and 5,000 ms and the seat 4 in either order.
for (const [notifier, request] of [
  ['ext_idle_notifier_v1', '0500000002001400060000008813000004000000'],
  ['org_kde_kwin_idle', '0500000000001400060000000400000088130000'],
] as const) {
  test(`${notifier} tells when the user pauses and comes back`, async (t) => {
    const offers = [offer(11, 'wl_compositor', 5), offer(12, 'wl_seat', 8), offer(13, notifier, 2)];
    const { client } = await compositor(t, offers);
    const pauses = new EventEmitter();
    const stop = await watchPauses(5_000, (paused) => pauses.emit('pause', paused));
    assert.ok(stop);
    const socket = await client;
    const wanted = Buffer.from(request, 'hex');
    let requests = Buffer.alloc(0);
    while (!requests.subarray(-wanted.length).equals(wanted)) {
      requests = Buffer.concat([requests, (await once(socket, 'data'))[0]]);
    }
    const both = Buffer.concat([message(NOTIFICATION, IDLED), message(NOTIFICATION, RESUMED)]);
    const begin = once(pauses, 'pause');
    socket.write(both.subarray(0, 11));
    assert.deepEqual(await begin, [true]);
    const end = once(pauses, 'pause');
    socket.write(both.subarray(11));
    assert.deepEqual(await end, [false]);
    stop();
  });
}

test('a compositor without idle times is no source', async (t) => {
  await compositor(t, [offer(12, 'wl_seat', 8)]);
  assert.equal(await watchPauses(5_000, () => {}), null);
});
