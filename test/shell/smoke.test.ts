import assert from 'node:assert/strict';
import { spawn, spawnSync } from 'node:child_process';
import { EventEmitter, once } from 'node:events';
import { mkdirSync, readdirSync, readFileSync, statSync, symlinkSync } from 'node:fs';
import path from 'node:path';
import { createInterface } from 'node:readline';
import { type TestContext, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { shQuote } from '../../src/core/remote/scripts/quoting.js';
import { findBrowsers } from '../../src/shell/browser/findBrowsers.js';
import type { NativeWindow, NativeWindows, WindowSystem } from '../../src/shell/browser/nativeWindows.js';
import {
  type DesktopShell,
  type HelperGone,
  NO_BROWSER_SERVES,
  type ShellWindow,
  type WindowEvents,
  type WindowOptions,
} from '../../src/shell/contract.js';
import { createShell } from '../../src/shell/createShell.js';
import { createLinuxDesktop } from '../../src/shell/linux/linuxDesktop.js';
import { X11_EVENT_MASK, X11Display } from '../../src/shell/linux/x11Display.js';
import { X11Windows } from '../../src/shell/linux/x11Windows.js';
import { privateDesktop } from '../support/desktop.js';
import { toolFolder } from '../support/standIn.js';
import { tempFolder } from '../support/tempFolder.js';
import { until } from '../support/until.js';
import { setEnvironment, standIn } from './linux/privateBus.js';
import { connect, virtualDisplay } from './linux/virtualDisplay.js';

// Each shell listens to the signals of its process for good.
process.setMaxListeners(0);

const fileHere = (name: string) => fileURLToPath(new URL(name, import.meta.url));

async function startShell(
  t: TestContext,
  prepareDesktop: (t: TestContext) => unknown,
  windowSystem: Partial<WindowSystem> = {},
): Promise<DesktopShell> {
  const shell = createShell((log) => Object.assign(createLinuxDesktop(log), windowSystem));
  // The browser ends first: before its display, and before the folder in which it writes.
  t.after(() => shell.windows.close());
  await prepareDesktop(t);
  shell.app.setUserData(tempFolder(t));
  await shell.app.ready();
  shell.pages.serve(fileHere('./page'));
  shell.channels.handle('pairing:init', (sender) => ({ platform: `${sender.url} ${sender.isMainFrame}` }));
  return shell;
}

function open(shell: DesktopShell, options: Partial<WindowOptions> = {}): ShellWindow {
  return shell.windows.create({
    url: 'app://tracker/index.html',
    bridge: fileHere('../../src/bridge/pairingBridge.js'),
    title: 'Orvane Novlet',
    content: { width: 520, height: 420 },
    frame: true,
    resizable: true,
    onCloseRequest: () => 'hide',
    ...options,
  });
}

function next(window: ShellWindow, event: keyof WindowEvents): Promise<void> {
  return new Promise((resolve) => {
    window.on(event, () => resolve());
  });
}

test('a window talks with its page, hides when it is closed and comes back in place', async (t) => {
  const shell = await startShell(t, privateDesktop);
  shell.windows.setTimeZone('Asia/Tokyo');
  const window = open(shell);
  const run = <T>(expression: string) => window.check.run<T>(expression);
  await next(window, 'firstPaint');
  await until(async () => (await run('document.title')) === 'Orvane Novlet – app://tracker/index.html true');
  assert.deepEqual(await run('Object.getOwnPropertyNames(window).filter((name) => /novlet/i.test(name))'), [
    'novletPairing',
  ]);

  const long = Array.from({ length: 20_000 }, (_, index) => `Müller ${index}`);
  for (const list of [[1], long, [1, 2]]) window.push('pairing:requests', list);
  await until(async () => (await run('seen.length')) === 3);
  assert.deepEqual(await run('seen.map((list) => list.length)'), [1, 20_000, 2]);
  assert.equal(await run('seen[1].at(-1)'), long.at(-1));

  window.setBounds({ x: 200, y: 100 });
  window.show(true);
  await until(() => run('document.hasFocus()'));

  const display = await X11Display.connect();
  assert.ok(display);
  t.after(() => display.close());
  const id = await findWindow(display, 'Orvane Novlet – app://tracker/index.html true');
  const isOnScreen = async () =>
    (await display.request<{ mapState: number }>('GetWindowAttributes', id)).mapState !== 0;
  assert.equal(await isOnScreen(), true);
  await pressClose(display, id);
  await until(async () => !window.visible && !(await isOnScreen()));
  await until(async () => (await run('document.visibilityState')) === 'hidden');

  window.show(true);
  await until(async () => (await isOnScreen()) && (await run('document.visibilityState')) === 'visible');
  assert.deepEqual(await run('seen[0]'), [1], 'the page lived on');
  assert.deepEqual(await run('[screenX, screenY, innerWidth, innerHeight]'), [200, 100, 520, 420]);

  const zone = () => run('Intl.DateTimeFormat().resolvedOptions().timeZone');
  assert.equal(await zone(), 'Asia/Tokyo');
  const reloaded = next(window, 'loaded');
  shell.windows.setTimeZone('Pacific/Auckland');
  window.reload();
  await reloaded;
  assert.equal(window.visible, true, 'a reload is no close request');
  assert.equal(await zone(), 'Pacific/Auckland');
});

test('a headless window takes real input, gives pictures and leaves its page for no other', async (t) => {
  const shell = await startShell(t, () => setEnvironment(t, { DISPLAY: undefined, WAYLAND_DISPLAY: undefined }));
  const window = open(shell, { headless: true });
  const { check } = window;
  const messages: string[] = [];
  window.on('console', (level, text) => messages.push(`${level}: ${text}`));
  await next(window, 'loaded');
  await until(() => check.run('document.title.endsWith("true")'));
  assert.equal(messages.join('\n'), '');

  await check.pointer('move', 10, 10, { shift: true });
  await check.run(`{
    window.wheelTaken = [];
    for (const place of [document, window]) place.addEventListener('wheel', (event) => wheelTaken.push(event.defaultPrevented));
  }`);
  await check.wheelUp(300, 300, 1, { control: true });
  await check.run('document.querySelector("input").focus()');
  await check.key('Right');
  await until(async () => (await check.run('seen.length')) === 3);
  assert.deepEqual(await check.run('seen'), [
    ['pointermove', true, true, false, 0],
    ['wheel', true, false, true, -120],
    ['keydown', true, false, false, 'ArrowRight'],
  ]);
  assert.equal(await check.run('document.querySelector("input").value'), '6');
  assert.deepEqual(
    await check.run('wheelTaken'),
    [false, true],
    'the page hears Ctrl and the wheel untaken, the browser not at all',
  );

  const isLeftToBrowser = (event: string) => check.run<boolean>(`dispatchEvent(new ${event}, cancelable: true }))`);
  for (const [event, isLeft] of [
    ["KeyboardEvent('keydown', { ctrlKey: true, code: 'KeyC'", true],
    ["KeyboardEvent('keydown', { ctrlKey: true, code: 'KeyF'", false],
    ["KeyboardEvent('keydown', { shiftKey: true, code: 'F3'", false],
    ["KeyboardEvent('keydown', { ctrlKey: true, key: '+'", false],
    ["WheelEvent('wheel', { ctrlKey: true", true],
    ["DragEvent('dragstart', { bubbles: true", false],
  ] as const) {
    assert.equal(await isLeftToBrowser(event), isLeft, event);
  }

  const picture = await check.capture();
  assert.deepEqual([picture?.width, picture?.height], [520, 420]);
  assert.equal((await check.capture({ x: 5, y: 5, width: 100, height: 50 }))?.width, 100);

  await check.run('void (location.href = "https://example.com/")');
  assert.equal(await check.run('String(open("/index.html"))'), 'null');
  assert.equal(
    await check.run('navigator.permissions.query({ name: "geolocation" }).then(({ state }) => state)'),
    'denied',
  );
  assert.equal(await check.run('location.pathname'), '/index.html');
  await assert.rejects(check.run('novletPairing.close()'), /nobody answers "pairing:close"/);

  await check.run('novletPairing.onRevealed(() => { throw new Error("a broken listener"); })');
  window.push('pairing:revealed', null);
  await until(() => messages.some((message) => message.startsWith('error: Error: a broken listener')));

  const gone: HelperGone[] = [];
  shell.app.onHelperGone((helper) => gone.push(helper));
  const processes = () => browsersIn(shell.app.path('userData'));
  // The oldest of them is the browser, which takes the others along.
  process.kill(Math.min(...processes()), 'SIGKILL');
  await until(() => window.destroyed && gone.length > 0 && processes().length === 0);
  assert.deepEqual(gone, [{ type: 'browser', reason: 'killed', exitCode: -1 }]);
});

test('a program hears its tray and its second start, and takes its browser along however it ends', async (t) => {
  const { busAddress } = await privateDesktop(t);
  const heard = new EventEmitter();
  const watcher = {
    name: 'org.kde.StatusNotifierWatcher',
    methods: { RegisterStatusNotifierItem: ['s', '', ['service'], []] as [string, string, string[], string[]] },
  };
  const implementation = { RegisterStatusNotifierItem: (name: string) => void heard.emit('icon', name) };
  const { bus } = await standIn(t, busAddress, watcher.name, [['/StatusNotifierWatcher', watcher, implementation]]);

  const folder = tempFolder(t);
  const start = () =>
    spawn(process.execPath, [fileHere('./program.js'), folder], { stdio: ['pipe', 'pipe', 'inherit'] });
  const registered = once(heard, 'icon');
  const program = start();
  t.after(() => program.kill('SIGKILL'));
  createInterface(program.stdout).on('line', (line) => heard.emit(line));
  const loaded = once(heard, 'loaded');
  const [destination] = await registered;

  const clicked = once(heard, 'clicked');
  const onMenu = { destination, path: '/MenuBar', interface: 'com.canonical.dbusmenu' };
  const [, [, , [item]]] = await bus.invoke<[number, [number, object, [number][]]]>({
    ...onMenu,
    member: 'GetLayout',
    signature: 'iias',
    body: [0, -1, []],
  });
  await bus.invoke({ ...onMenu, member: 'Event', signature: 'isvu', body: [item?.[0], 'clicked', ['s', ''], 0] });
  await clicked;

  await loaded;
  const startedAgain = once(heard, 'started again: {"from":"a later start"}');
  assert.deepEqual(await once(start(), 'exit'), [7, null]);
  await startedAgain;

  assert.notEqual(browsersIn(folder).length, 0);
  program.kill('SIGKILL');
  await until(() => browsersIn(folder).length === 0);
});

/** The browser hands a new title on to the display a moment later. */
async function findWindow(display: X11Display, title: string): Promise<number> {
  let found = 0;
  await until(async () => {
    const { children } = await display.request<{ children: number[] }>('QueryTree', display.root);
    for (const window of children) if ((await display.title(window)) === title) found = window;
    return found !== 0;
  });
  return found;
}

async function pressClose(display: X11Display, window: number): Promise<void> {
  const [protocols, close] = await Promise.all([display.atom('WM_PROTOCOLS'), display.atom('WM_DELETE_WINDOW')]);
  await display.request('SendClientMessage', window, window, protocols, 32, [close, 0], 0);
}

/** The processes whose command line names this user data folder, other than the program itself. */
function browsersIn(folder: string): number[] {
  const commandOf = (pid: string): string => {
    try {
      return readFileSync(`/proc/${pid}/cmdline`, 'utf8');
    } catch {
      return '';
    }
  };
  return readdirSync('/proc')
    .filter((entry) => /^\d+$/.test(entry) && commandOf(entry).includes(`${folder}/`))
    .map(Number);
}

async function windowManager(t: TestContext) {
  const manager = spawn('openbox', { stdio: 'ignore', env: { ...process.env, HOME: tempFolder(t) } });
  t.after(() => manager.kill('SIGKILL'));
  const display = await X11Display.connect();
  assert.ok(display);
  t.after(() => display.close());
  const currentWorkspace = async () => (await display.numbers(display.root, '_NET_CURRENT_DESKTOP'))[0];
  await until(async () => (await currentWorkspace()) === 0);

  return { display, currentWorkspace };
}

/** Lets a test have each window of the browser before the shell does. */
function windowsOfX11(t: TestContext, prepare: (native: NativeWindow) => unknown) {
  return async (): Promise<NativeWindows> => {
    const windows = new X11Windows(await connect(t));
    return {
      drawsUnseen: true,
      async expect(...what) {
        const arrival = await windows.expect(...what);
        return {
          async claim(processId) {
            const native = await arrival.claim(processId);
            if (native) await prepare(native);
            return native;
          },
        };
      },
    };
  };
}

test('a window on the screen ends at the last of many sizes', async (t) => {
  const shell = await startShell(t, privateDesktop);
  await windowManager(t);
  const window = open(shell, { frame: false, resizable: false });
  await next(window, 'firstPaint');
  window.show(true);
  await until(() => window.check.run('document.hasFocus()'));
  for (let round = 0; round < 12; round++) {
    const last = 300 + round * 10;
    // Shown at one size and given the next before the browser has heard of the first.
    window.hide();
    window.setContentSize(520, 160);
    window.show(true);
    for (const height of [600, 200, last].slice(round % 3)) {
      await wait(round);
      window.setContentSize(520, height);
    }
    await until(async () => (await window.check.run('innerHeight')) === last);
  }
});

test('a window draws the size that it was given before it goes', async (t) => {
  const drawn = Promise.withResolvers<unknown>();
  const connectWindows = windowsOfX11(t, (native) => {
    t.mock.method(native, 'hide', async () => drawn.resolve(await window.check.run('self.drawn')));
  });
  const shell = await startShell(t, privateDesktop, { connectWindows });
  await windowManager(t);
  const window = open(shell);
  await next(window, 'firstPaint');
  window.show(true);
  await until(() => window.check.run('document.hasFocus()'));
  await window.check.run(`
    addEventListener('resize', () => requestAnimationFrame(() => { self.drawn = innerHeight; }));
  `);
  window.setContentSize(520, 600);
  window.hide();
  assert.equal(await drawn.promise, 600);
});

test('a small window has no title bar and is no tile, whatever the browser says', async (t) => {
  const shell = await startShell(t, privateDesktop);
  const { display } = await windowManager(t);
  const window = open(shell, { frame: false, resizable: false });
  await next(window, 'firstPaint');
  const id = await findWindow(display, 'Orvane Novlet – app://tracker/index.html true');
  // The browser does this by itself at times, a moment after the window has come.
  await display.setNumbers(id, '_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', [2, 0, 1, 0, 0]);
  window.show(true);
  await until(() => window.check.run('document.hasFocus()'));
  assert.equal((await display.numbers(id, '_MOTIF_WM_HINTS'))[2], 0);
  const dialog = await display.atom('_NET_WM_WINDOW_TYPE_DIALOG');
  assert.deepEqual(await display.numbers(id, '_NET_WM_WINDOW_TYPE'), [dialog]);
});

test('a window that filled the screen does so again, and then goes back to its place', async (t) => {
  const shell = await startShell(t, privateDesktop);
  const { display } = await windowManager(t);
  const asked: number[][] = [];
  await display.request('ChangeWindowAttributes', display.root, { eventMask: X11_EVENT_MASK['SubstructureNotify'] });
  display.onEvent(({ name, data }) => name === 'ClientMessage' && asked.push([...(data as number[])]));
  const window = open(shell, { bounds: { x: 200, y: 100, width: 700, height: 500 }, maximized: true });
  const place = () => window.check.run('[screenX, screenY, outerWidth, outerHeight].join()');
  await next(window, 'firstPaint');
  window.show(true);
  await until(async () => window.check.run('document.hasFocus() && outerWidth === 1280'));
  window.hide();
  asked.length = 0;
  window.show(true);

  const states = ['_NET_WM_STATE_MAXIMIZED_VERT', '_NET_WM_STATE_MAXIMIZED_HORZ'];
  const [tall = 0, wide = 0] = await Promise.all(states.map((name) => display.atom(name)));
  await until(() => asked.some(([action, ...what]) => action === 1 && what[0] === tall && what[1] === wide));
  const [own = 0] = await display.numbers(display.root, '_NET_CLIENT_LIST');
  await display.askManager(own, '_NET_WM_STATE', [0, tall, wide, 2]);
  await until(async () => (await place()) === '200,100,700,500');
});

test('a page that is slow to draw stays at the size that was asked for', async (t) => {
  const shell = await startShell(t, privateDesktop);
  const window = open(shell, { headless: true });
  await next(window, 'firstPaint');
  await window.check.run(`addEventListener('resize', () => {
    for (const end = performance.now() + 300; performance.now() < end; );
  })`);
  for (const last of [800, 900, 1000]) {
    window.setContentSize(600, 420);
    window.setContentSize(last, 420);
    await until(async () => (await window.check.run('innerWidth')) === last);
    // As the shell looks after a size: a moment, then an answer of the page, several times.
    for (let look = 0; look < 8; look++) {
      await wait(100);
      assert.equal(await window.check.run('new Promise(requestAnimationFrame).then(() => innerWidth)'), last);
    }
  }
});

test('a window that is called comes to the workspace the user is on, and takes the keyboard', async (t) => {
  const shell = await startShell(t, privateDesktop);
  const { display, currentWorkspace } = await windowManager(t);
  const window = open(shell);
  const hasKeyboard = () => window.check.run<boolean>('document.hasFocus()');
  await next(window, 'firstPaint');
  window.show(true);
  await until(hasKeyboard);
  for (const [workspace, call] of [
    [1, () => window.focus()],
    [2, () => window.show(true)],
  ] as const) {
    await display.askManager(display.root, '_NET_CURRENT_DESKTOP', [workspace]);
    await until(async () => !(await hasKeyboard()));
    call();
    await until(hasKeyboard);
    assert.equal(await currentWorkspace(), workspace);
  }
});

test('as on Windows: a page is drawn in a window that was hidden at once, and rests when it is hidden later', async (t) => {
  const connectWindows = windowsOfX11(t, (native) => native.hide());
  const shell = await startShell(t, privateDesktop, {
    connectWindows: async () => ({ ...(await connectWindows()), drawsUnseen: false }),
  });
  await windowManager(t);
  const window = open(shell);
  await next(window, 'firstPaint');
  for (let frame = 0; frame < 10; frame++) {
    assert.ok(await window.check.run('new Promise(requestAnimationFrame).then(() => !document.hidden)'));
  }
  window.show(true);
  window.hide();
  await until(() => window.check.run('document.hidden'));
});

test('as on macOS: a window that is only minimized counts as shown when the user brings it back', async (t) => {
  const shell = await startShell(t, privateDesktop, {
    hiddenWindows: 'minimized',
    connectWindows: async () => null,
  });
  const { display } = await windowManager(t);
  const window = open(shell);
  await next(window, 'firstPaint');
  window.show(true);
  await until(() => window.check.run('document.hasFocus()'));
  const [own = 0] = await display.numbers(display.root, '_NET_CLIENT_LIST');
  window.hide();
  await until(() => window.check.run('document.hidden'));
  await display.askManager(own, '_NET_ACTIVE_WINDOW', [2]);
  await until(() => window.visible);
});

test('as on Wayland alone: a window that nobody could bring back is closed instead of hidden', async (t) => {
  const shell = await startShell(t, privateDesktop, { hiddenWindows: 'closed', connectWindows: async () => null });
  const display = await connect(t);
  const openAndShow = async () => {
    const window = open(shell);
    await next(window, 'firstPaint');
    window.show(true);
    return window;
  };
  const closedByUser = await openAndShow();
  await pressClose(display, await findWindow(display, 'Orvane Novlet – app://tracker/index.html true'));
  await until(() => closedByUser.destroyed);

  const putAway = await openAndShow();
  const closed = next(putAway, 'closed');
  putAway.hide();
  await closed;
});

test('a display that crashed and is back shows windows again', async (t) => {
  let crash = () => {};
  const shell = await startShell(t, async () => {
    setEnvironment(t, { DISPLAY: undefined, WAYLAND_DISPLAY: undefined });
    crash = await virtualDisplay(t);
  });
  const first = open(shell);
  await next(first, 'firstPaint');
  const closed = next(first, 'closed');
  crash();
  await closed;
  await virtualDisplay(t, process.env['DISPLAY']);
  const second = open(shell);
  second.on('gone', (reason) => assert.fail(reason));
  await next(second, 'firstPaint');
  second.show(true);
  await until(() => second.check.run('!document.hidden'));
});

test('as on macOS: a link of the user that lands in our browser is passed on, and nothing that a page opens', async (t) => {
  const links: string[] = [];
  const shell = await startShell(t, privateDesktop, { passOnLink: (_program, address) => links.push(address) });
  const window = open(shell);
  await next(window, 'firstPaint');
  await window.check.run(`void open('https://page.example/', '_blank', 'noopener')`);
  const [program = ''] = findBrowsers();
  const profile = `--user-data-dir=${shell.app.path('userData')}/browser`;
  const addresses = ['file:///etc/passwd', 'https://link.example/a?b'];
  await once(spawn(program, [profile, '--no-sandbox', ...addresses], { stdio: 'ignore' }), 'exit');
  await until(() => links.length > 0);
  assert.deepEqual(links, ['https://link.example/a?b']);
});

test('a build that is replaced underneath the program costs it a window at the most', async (t) => {
  const shell = await startShell(t, privateDesktop);
  const window = open(shell, { bridge: fileHere('./replaced.js') });
  assert.match(String(await new Promise((resolve) => window.on('gone', resolve))), /^ENOENT/);
});

test('a browser that cannot start leaves the window to the next, also among snaps', async (t) => {
  const shell = await startShell(t, privateDesktop);
  const home = tempFolder(t);
  const userData = path.join(home, '.config', 'novlet');
  mkdirSync(userData, { recursive: true });
  shell.app.setUserData(userData);
  const tools = toolFolder(t);
  const snaps = path.join(tools.path, 'snap', 'bin');
  mkdirSync(snaps, { recursive: true });
  const snap = tools.write(
    'snap-run',
    `case "$0 $*" in */chromium\\ *|*/.config/*) exit 21;; esac
    PATH=${shQuote(process.env['PATH'] ?? '')} exec ${findBrowsers()[0]} "$@"`,
  );
  setEnvironment(t, { HOME: home, PATH: snaps });
  const outcome = () =>
    new Promise((resolve) => {
      const window = open(shell);
      window.on('gone', resolve);
      window.on('firstPaint', () => resolve('drawn'));
    });

  symlinkSync(snap, path.join(snaps, 'chromium'));
  assert.match(String(await outcome()), /exit code 21$/);
  symlinkSync(snap, path.join(snaps, 'vivaldi'));
  assert.equal(await outcome(), 'drawn');
  assert.equal(statSync(path.join(home, 'snap', 'vivaldi', 'common', 'novlet')).mode & 0o777, 0o700);
});

const POLICIES = '/etc/chromium/policies/managed';
const skip =
  spawnSync('unshare', ['--mount', 'test', '-d', '/etc/chromium']).status !== 0 &&
  'needs a mount namespace for the policies of Chromium';

test('a browser under a policy is ended, and the next one gets the window', { skip }, async (t) => {
  const shell = await startShell(t, privateDesktop);
  const [real] = findBrowsers();
  const tools = toolFolder(t);
  const restore = `PATH=${shQuote(process.env['PATH'] ?? '')}`;
  const underPolicy = (name: string, policy: object) => {
    const start = `mount -t tmpfs none /etc/chromium && mkdir -p ${POLICIES} && echo "$0" > ${POLICIES}/p.json && exec "$@"`;
    tools.write(name, `${restore} exec unshare --mount sh -c '${start}' '${JSON.stringify(policy)}' ${real} "$@"`);
  };
  // No other browser is found; `toolFolder` puts the path back.
  process.env['PATH'] = tools.path;
  underPolicy('chromium', { RemoteDebuggingAllowed: false });
  underPolicy('google-chrome', { DeveloperToolsAvailability: 2 });
  assert.equal(await new Promise((resolve) => open(shell).on('gone', resolve)), NO_BROWSER_SERVES);
  await until(() => browsersIn(shell.app.path('userData')).length === 0);

  underPolicy('google-chrome', {});
  const window = open(shell);
  await next(window, 'firstPaint');
  window.show(true);
  await until(() => window.check.run('!document.hidden'));
});
