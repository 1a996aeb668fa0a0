/*
 * Checks how windows, their pages and the desktop act together. One sample application is started
 * for all tests; each test hands sample.run a function that works there with Electron and the
 * desktop, and functions given to inPage work in the page itself. Values from outside are handed
 * to these functions as arguments, and what they return is compared in the test. As the
 * application is shared, each test closes or destroys the windows that it opened, so that they
 * don't cover or take the focus from those of the next.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { endSamples, type SampleApplication, startSample } from '../../testing/sample-application';

let sample: SampleApplication;

beforeAll(async () => {
  // The first display is 1600 points wide, so windows at x 1700 lie on the second, which has two
  // pixels to a point.
  sample = await startSample({ runtimeOptions: ['--display=1600x1000', '--display=1280x800@2'] });
});
afterAll(endSamples);

test('a window and its page tell of their start in the runtime’s order', async () => {
  const order = await sample.run(async ({ electron: { BrowserWindow }, folder }) => {
    const events: string[] = [];
    const window = new BrowserWindow({ show: false, webPreferences: { preload: `${folder}/bridge.cjs` } });
    const { webContents } = window;
    for (const name of ['did-start-loading', 'dom-ready', 'did-finish-load', 'did-stop-loading'] as const) {
      webContents.once(name as 'dom-ready', () => events.push(name));
    }
    // Listens before the load begins, since an event that came before its listener would be missed
    // and the wait would not end.
    const isShowable = new Promise<void>((resolve) => window.once('ready-to-show', resolve));
    const load = window.loadURL(`http://localhost:${process.env.PORT}/page.html`);
    // The page counts as loading as soon as loadURL is called, before "did-start-loading" arrives,
    // so this entry comes first.
    events.push(`loading ${webContents.isLoading()}`);
    await Promise.all([load, isShowable]);
    window.once('show', () => events.push('show'));
    window.once('focus', () => events.push('focus'));
    // Focus is told during this call, but "show" only in a later turn of the event loop. No step
    // from here to the end of close() waits, which is why the expected list has "focus", "close"
    // and "closing false" before "show".
    window.show();
    window.once('close', () => events.push('close'));
    window.webContents.once('destroyed', () => events.push('destroyed'));
    await new Promise<void>((resolve) => {
      window.once('closed', () => {
        events.push(`closed ${window.isDestroyed()}`);
        resolve();
      });
      window.close();
      // Runs as soon as close() returns: "close" has been told by then, but the window is
      // destroyed only later, hence "closing false".
      events.push(`closing ${window.isDestroyed()}`);
    });
    // Uses the window and the webContents taken before its end; after "closed" both must throw
    // instead of answering with old values.
    for (const use of [() => window.getBounds(), () => window.show(), () => webContents.getURL()]) {
      try {
        use();
      } catch (error) {
        events.push(String(error));
      }
    }
    return events;
  });
  expect(order).toEqual([
    'loading true',
    'did-start-loading',
    'dom-ready',
    'did-finish-load',
    'did-stop-loading',
    'focus',
    'close',
    'closing false',
    'show',
    'destroyed',
    'closed true',
    ...Array(3).fill('TypeError: Object has been destroyed'),
  ]);
});

test('a window tells of being shown and hidden only as far as a person sees it', async () => {
  const told = await sample.run(async ({ electron: { BrowserWindow }, desktop }) => {
    const open = (width: number) => new BrowserWindow({ x: 100, y: 100, width, height: 300, show: false });
    // Both windows have the same corner and height, so the large one, 500 wide, hides all of the
    // small one, 300 wide, when it is shown over it.
    const [small, large] = [open(300), open(500)];
    let events: string[] = [];
    for (const name of ['show', 'hide'] as const) small.on(name as 'show', () => events.push(name));
    // Events of the small window after each step: shown, "show"; covered, "hide"; seen through the
    // half transparent window, "show"; screen locked, "hide"; hidden and shown behind the lock,
    // nothing twice; unlocked, "show"; hidden and shown within one turn, nothing.
    const steps: (() => void)[] = [
      () => small.show(),
      () => large.show(),
      () => large.setOpacity(0.5),
      () => desktop.patch('power', { isScreenLocked: true }),
      () => small.hide(),
      () => small.show(),
      () => desktop.patch('power', { isScreenLocked: false }),
      () => {
        // Both calls fall into one turn, and the window is seen before and after them, so neither
        // is told.
        small.hide();
        small.show();
      },
    ];
    const heard: string[] = [];
    for (const step of steps) {
      // The listeners look up this variable when they are called, so a new array is enough to part
      // the events of one step from those of the last.
      events = [];
      step();
      // Waits for two turns of the event loop, in which all events of the window arrive.
      for (let turn = 0; turn < 2; turn++) await new Promise((resolve) => setImmediate(resolve));
      heard.push(events.join());
    }
    for (const window of [small, large]) window.destroy();
    return heard;
  });
  expect(told).toEqual(['show', 'hide', 'show', 'hide', '', '', 'show', '']);
});

test.each([
  ['on the first display', { x: 200, y: 100, width: 710, height: 500 }, 0.8],
  ['on the second, with twice the pixels', { x: 1700, y: 60, width: 600, height: 400 }, 1.6],
  ['as small as a runner', { x: 0, y: 0, width: 1, height: 1 }, 0.8],
  ['as large as a display', { x: 0, y: 0, width: 1600, height: 1000 }, 0.8],
])('a page %s has its window’s size at zoom 0.8, before its first script runs', async (_name, bounds, pixelRatio) => {
  const page = await sample.run(async ({ openWindow, inPage }, place) => {
    const window = await openWindow({ ...place, frame: false, transparent: true });
    const measured = await inPage(window, () => [innerWidth, innerHeight, devicePixelRatio]);
    window.destroy();
    return measured as [number, number, number];
  }, bounds);
  // At zoom 0.8 a page has more CSS pixels than its window has points: 710 / 0.8 = 887.5. The page
  // tells whole numbers, so a difference of up to 1 is allowed.
  expect(Math.abs(page[0] - bounds.width / 0.8)).toBeLessThanOrEqual(1);
  expect(Math.abs(page[1] - bounds.height / 0.8)).toBeLessThanOrEqual(1);
  expect(page[2]).toBeCloseTo(pixelRatio);
});

test('on a sharp display a picture shows what is in view, and taking it does not displace the pointer', async () => {
  const seen = await sample.run(async ({ electron: { nativeImage }, desktop, openWindow, inPage }) => {
    const window = await openWindow({ x: 1700, y: 100, width: 400, height: 320, frame: false });
    await inPage(window, () => {
      document.documentElement.style.overflow = 'hidden';
      document.body.innerHTML = '<div style="margin: 500px 0; height: 200px; background: red"></div>';
      scrollTo(0, 300);
      // Each place adds a class of its own, and a repeated place adds none, so the class name ends
      // as the set of all x positions that the page has heard of.
      document.addEventListener('mousemove', ({ clientX }) => document.body.classList.add(`at-${clientX}`));
    });
    let png: Uint8Array | undefined;
    // Not awaited, because the pointer has to move while the picture is being taken.
    void desktop.takePicture(window.id).then((picture) => {
      png = picture;
    });
    // Moves until the picture is there. Only y changes, between 200 and 201, while x stays at
    // (1900 − 1700) / 0.8 = 250 in the page. Any class besides "at-250" would come from a
    // displaced pointer.
    for (let step = 0; !png; step++) await desktop.sendPointer({ type: 'move', x: 1900, y: 200 + (step % 2) });
    const places = await inPage(window, () => document.body.className);
    window.destroy();
    const picture = nativeImage.createFromBuffer(Buffer.from(png));
    // The red box begins 500 CSS pixels down the page, which is scrolled by 300, so it is in view
    // from 200. With 1.6 pixels to a CSS pixel this is row 320 of the picture: row 315 lies above
    // the box, 325 and 635 within it. The second byte of a pixel is its green, 255 on white and 0
    // on red.
    const greens = [315, 325, 635].map((y) => picture.crop({ x: 790, y, width: 1, height: 1 }).toBitmap()[1]);
    return { places, size: picture.getSize(), greens };
  });
  expect(seen).toEqual({ places: 'at-250', size: { width: 800, height: 640 }, greens: [255, 0, 0] });
});

test('a sharp page that is pictured while a person pulls its window takes the new size', async () => {
  const width = await sample.run(async ({ desktop, openWindow, inPage }) => {
    const window = await openWindow({ x: 1700, y: 100, width: 800, height: 600 });
    // Makes the page draw slowly. A picture waits for a drawn frame, so the window is resized while the picture is
    // taken.
    await inPage(window, () => {
      const drawSlowly = () => {
        // Blocks the page's thread for 100 ms in each frame.
        for (const end = performance.now() + 100; performance.now() < end; );
        requestAnimationFrame(drawSlowly);
      };
      drawSlowly();
    });
    // Asks for both pictures at once, so that after the first is done the second is still due when
    // the window is resized.
    const [first, second] = [desktop.takePicture(window.id), desktop.takePicture(window.id)];
    await first;
    desktop.setWindowBounds(window.id, { x: 1700, y: 100, width: 600, height: 600 });
    await second;
    // Waits for a frame and turns the page's width back into the window's: 750 CSS pixels × 0.8 =
    // 600.
    const frame = () => new Promise((done) => requestAnimationFrame(() => done(innerWidth * 0.8)));
    let seen = 0;
    // The new size may take some frames to reach the page. The loop gives up after 30 of them,
    // about three seconds at this drawing speed, and the last width seen then fails the
    // comparison.
    for (let frames = 0; frames < 30 && seen !== 600; frames++) seen = Number(await inPage(window, frame));
    window.destroy();
    return seen;
  });
  expect(width).toBe(600);
});

test('a window over the corner of the screen hears of no pointer but the person’s', async () => {
  const places = await sample.run(async ({ desktop, openWindow, inPage }) => {
    const window = await openWindow({ x: 0, y: 0, width: 800, height: 600, frame: false, show: false });
    await inPage(window, () => {
      // Both kinds of event name the same place for one move, so the person's move leaves a single
      // class. A move that nobody made would add another.
      for (const type of ['mousemove', 'pointermove'] as const)
        addEventListener(type, ({ screenX, screenY }) => document.body.classList.add(`at-${screenX}-${screenY}`));
    });
    // Another width in each round makes the page take a new size every time that it is shown.
    for (const width of [900, 1000, 1100]) {
      window.hide();
      window.showInactive();
      window.setBounds({ x: 0, y: 0, width, height: 600 });
      // Waits for two frames: a callback runs before its own frame is drawn, so only the second
      // shows that the first has passed.
      await inPage(window, () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))));
    }
    await desktop.sendPointer({ type: 'move', x: 400, y: 400 });
    const heard = await inPage(window, () => document.body.className);
    window.destroy();
    return heard;
  });
  // The window begins at 0, 0, and screen positions are not divided by the zoom, so the move to
  // 400, 400 is heard with these same numbers.
  expect(places).toBe('at-400-400');
});

test('pages take the system for a Mac, as the main process does', async () => {
  const names = await sample.run(async ({ openWindow, inPage }) => {
    const window = await openWindow();
    const result = await inPage(window, () => [navigator.platform, navigator.userAgent]);
    window.destroy();
    return { result, chrome: process.versions.chrome, platform: process.env.LUMAREK_PLATFORM };
  });
  expect(names.platform).toBe('darwin');
  expect(names.result[0]).toBe('MacIntel');
  // The application's own name and version stand between the system and the Chrome version, in
  // this order.
  expect(names.result[1]).toMatch(/Macintosh.* Sample\/3\.2\.1 Chrome\/[\d.]+ Electron\/\d/);
  expect(names.result[1]).toContain(names.chrome);
});

test('a window is named after its page, unless the application wants another name', async () => {
  const titles = await sample.run(async ({ electron: { ipcMain }, openWindow, inPage }) => {
    const window = await openWindow({ title: 'Opening' });
    // Electron allows one handler for a channel, and the focus test registers "sync" too, so this
    // one is removed at the end.
    ipcMain.handle('sync', () => {});
    const rename = async (title: string) => {
      await inPage(
        window,
        async (text) => {
          document.title = text;
          // Two round trips to the main process give the news of the title time to arrive there
          // before getTitle() reads it.
          await pageBridge.request('sync');
          await pageBridge.request('sync');
        },
        title,
      );
      return window.getTitle();
    };
    const names = [await rename('Sample'), await rename('Another')];
    // Preventing the event keeps the window's title at "Another", while the webContents still
    // tells the page's own title, "Refused".
    window.on('page-title-updated', (event) => event.preventDefault());
    names.push(await rename('Refused'), window.webContents.getTitle());
    window.destroy();
    ipcMain.removeHandler('sync');
    return names;
  });
  expect(titles).toEqual(['Sample', 'Another', 'Another', 'Refused']);
});

test('a message sent after a change of the window finds the page changed', async () => {
  const seen = await sample.run(async ({ electron: { ipcMain }, openWindow, inPage }) => {
    const window = await openWindow({ width: 400, height: 400 });
    await inPage(window, () => {
      pageBridge.listen('measure', () => pageBridge.post('measured', innerWidth, document.visibilityState));
    });
    const measure = () =>
      new Promise<unknown[]>((resolve) => {
        // Listens before it sends, so that the answer can't be missed.
        ipcMain.once('measured', (_event, ...values) => resolve(values));
        window.webContents.send('measure');
      });
    // Nothing waits between the change and the message, so the page must already have its new
    // width when it answers: 800 / 0.8 = 1000.
    window.setBounds({ width: 800 });
    const resized = await measure();
    window.hide();
    const hidden = await measure();
    // Changes the size of a hidden window. Once it is shown, the first answer must already be 640
    // / 0.8 = 800 and "visible".
    window.setBounds({ width: 640 });
    window.showInactive();
    const shown = await measure();
    window.destroy();
    return [resized, hidden, shown];
  });
  expect(seen).toEqual([
    [1000, 'visible'],
    [1000, 'hidden'],
    [800, 'visible'],
  ]);
});

test('the pointer reaches the top window that takes it, at the right place of its page, and leaves all others', async () => {
  const clicks = await sample.run(async ({ desktop, openWindow, inPage }) => {
    const below = await openWindow({ x: 100, y: 100, width: 400, height: 400 });
    const above = await openWindow({ x: 200, y: 200, width: 400, height: 400, alwaysOnTop: true });
    // Brings the window to the front of the ordinary ones only; the other stays above it because
    // of alwaysOnTop.
    below.moveTop();
    for (const window of [below, above]) {
      await inPage(window, () => {
        const log: unknown[] = [];
        Object.assign(window, { log });
        addEventListener('mousedown', ({ clientX, clientY, screenX, screenY }) =>
          log.push([clientX, clientY, screenX, screenY]),
        );
        addEventListener('mousemove', () => log.push('move'));
        // "mouseleave" does not bubble, so it is heard on the root element itself.
        document.documentElement.addEventListener('mouseleave', () => log.push('leave'));
      });
    }
    const click = async () => {
      await desktop.sendPointer({ type: 'move', x: 300, y: 280 });
      // The desktop answers with the id of the window that took the press.
      const taker = await desktop.sendPointer({ type: 'down', x: 300, y: 280, button: 'left', buttons: 1 });
      await desktop.sendPointer({ type: 'up', x: 300, y: 280, button: 'left' });
      // Takes the entries out of the log, so that the next click begins with an empty one.
      const log = async (window: typeof below) => inPage(window, () => (window as never as { log: [] }).log.splice(0));
      const result = [taker === above.id ? 'above' : 'below', await log(above), await log(below)];
      return result;
    };
    const results = [await click()];
    // With forward, the upper window still hears moves, but the press goes to the window below.
    above.setIgnoreMouseEvents(true, { forward: true });
    results.push(await click());
    // Without forward, the upper window hears nothing more than that the pointer has left it.
    above.setIgnoreMouseEvents(true);
    results.push(await click());
    above.destroy();
    below.destroy();
    return results;
  });
  // Places in the page are counted from the window's corner and divided by the zoom. For the point
  // 300, 280 the window at 200, 200 gets 100 / 0.8 = 125 and 80 / 0.8 = 100, and the one at 100,
  // 100 gets 250 and 225.
  expect(clicks).toEqual([
    ['above', ['move', [125, 100, 300, 280]], []],
    ['below', ['move'], ['move', [250, 225, 300, 280]]],
    ['below', ['leave'], ['move', [250, 225, 300, 280]]],
  ]);
});

test('mouse input to a page that is just being loaded is always answered', async () => {
  const unanswered = await sample.run(async ({ electron: { BrowserWindow }, desktop }) => {
    let count = 0;
    // Repeats the attempt, because it depends on timing at which stage of the load the input
    // arrives.
    for (let round = 0; round < 12; round++) {
      const window = new BrowserWindow({ x: 100, y: 100, width: 400, height: 300 });
      const load = window.loadURL(`http://localhost:${process.env.PORT}/page.html`);
      // The browser gets this input just after the order to load the page.
      const answer = desktop.sendPointer({ type: 'move', x: 200, y: 200 });
      await load;
      // The two seconds begin after the load, so a slow load does not count as a missing answer.
      const late = new Promise((resolve) => setTimeout(resolve, 2000, 'late'));
      if ((await Promise.race([answer, late])) === 'late') count += 1;
      window.destroy();
    }
    return count;
  });
  expect(unanswered).toBe(0);
});

test('one window at a time has the focus, and its page knows', async () => {
  const focus = await sample.run(async ({ electron: { BrowserWindow, app, ipcMain }, desktop, openWindow, inPage }) => {
    const first = await openWindow({ x: 0, y: 0, width: 300, height: 300 });
    const second = await openWindow({ x: 400, y: 0, width: 300, height: 300, show: false });
    // A window that can't have the focus: neither opening it nor pressing on it may take the focus
    // from another.
    const panel = await openWindow({ x: 800, y: 0, width: 300, height: 300, focusable: false });
    const logs: string[] = [];
    app.on('browser-window-blur', (_event, window) => logs.push(`blur ${window.id === first.id}`));
    ipcMain.handle('sync', () => {});
    // Returns whether each page believes that it has the focus. Waits for an answer of the main process first, after
    // which all focus events have arrived.
    const pageFocus = (window: typeof first) =>
      inPage(window, () => pageBridge.request('sync').then(() => document.hasFocus()));
    // Tells whether the second window has the focus, then whether the first and the second page
    // believe that they have it. At most one page may say so at a time.
    const state = async () => [
      BrowserWindow.getFocusedWindow()?.id === second.id,
      await pageFocus(first),
      await pageFocus(second),
    ];
    const press = async (x: number) => {
      await desktop.sendPointer({ type: 'down', x, y: 50, button: 'left', buttons: 1 });
      await desktop.sendPointer({ type: 'up', x, y: 50, button: 'left' });
    };
    const results = [await state()];
    const loaded = new Promise<void>((resolve) => first.webContents.once('did-finish-load', () => resolve()));
    // Loading anew gives the first window a new document, which must know of the focus without any
    // change of it.
    first.reload();
    await loaded;
    results.push(await state());
    second.show();
    results.push(await state());
    // Presses on the panel, which spans 800 to 1100, so the second window keeps the focus. The
    // press at 50 then meets the first window.
    await press(850);
    results.push(await state());
    await press(50);
    results.push(await state());
    // Minimising the window that has the focus passes it on to the second.
    first.minimize();
    results.push(await state());
    desktop.focusWindow(first.id);
    results.push([first.isMinimized(), first.isFocused()]);
    // No window reaches x 1500, so this press on the empty desktop takes the focus from all of
    // them.
    await press(1500);
    results.push([BrowserWindow.getFocusedWindow() === null, await pageFocus(first)]);
    for (const window of [first, second, panel]) window.destroy();
    return { results, logs };
  });
  // The blurs, true for the first window, follow from the steps: showing the second, pressing on
  // the first, minimising the first, focusing it again, pressing on the desktop. Reloading and
  // pressing on the panel add none.
  expect(focus).toEqual({
    results: [
      [false, true, false],
      [false, true, false],
      [true, false, true],
      [true, false, true],
      [false, true, false],
      [true, false, true],
      [false, true],
      [true, false],
    ],
    logs: ['blur true', 'blur false', 'blur true', 'blur false', 'blur true'],
  });
});

test('a crashed page leaves the others alive, says why, and leaves a dump', async () => {
  const result = await sample.run(async ({ electron: { app, crashReporter }, openWindow, inPage }) => {
    const { readdirSync } = process.getBuiltinModule('node:fs');
    // Started before the crash, since only a running reporter can write a dump of it.
    crashReporter.start({ uploadToServer: false });
    const [crashing, killed, other] = [await openWindow(), await openWindow(), await openWindow()];
    const gone = (window: typeof other) =>
      new Promise((resolve) => window.webContents.once('render-process-gone', (_event, details) => resolve(details)));
    // Reads the folder as soon as the crashed page is reported gone, so its dump must be complete
    // by then. It lists all dumps there, so one from an earlier crash would be counted too.
    const dumps = gone(crashing).then(() =>
      readdirSync(`${app.getPath('crashDumps')}/completed`).map((name) => name.split('.').at(-1)),
    );
    // Listens for both ends before the signals are sent.
    const reasons = Promise.all([gone(crashing), gone(killed)]);
    const [crashingId, killedId] = [crashing.webContents.getOSProcessId(), killed.webContents.getOSProcessId()];
    // Refuses process id 0, because a signal to it would kill this whole process group.
    if (crashingId <= 0 || killedId <= 0) throw new Error('A page has no process id.');
    // SIGTRAP, signal 5, counts as a crash and leaves a dump. SIGKILL, signal 9, can't be caught
    // by the process, so it leaves none, and one "dmp" is expected for the two pages.
    process.kill(crashingId, 'SIGTRAP');
    process.kill(killedId, 'SIGKILL');
    const details = await reasons;
    const alive = await inPage(other, () => 'alive');
    for (const window of [crashing, killed, other]) window.destroy();
    return { details, alive, dumps: await dumps };
  });
  expect(result).toEqual({
    details: [
      { reason: 'crashed', exitCode: 5 },
      { reason: 'killed', exitCode: 9 },
    ],
    alive: 'alive',
    dumps: ['dmp'],
  });
});

test.each(['reload', 'loadURL'] as const)('a window whose page has died comes back by %s', async (way) => {
  const result = await sample.run(async ({ openWindow, inPage }, name) => {
    const window = await openWindow();
    const { webContents } = window;
    // Taken before the crash, because a page without a process tells 0.
    const lostId = webContents.getOSProcessId();
    const gone = new Promise<void>((resolve) => webContents.once('render-process-gone', () => resolve()));
    webContents.forcefullyCrashRenderer();
    await gone;
    const whenGone = [webContents.isCrashed(), webContents.getOSProcessId()];
    const loaded = new Promise<void>((resolve) => webContents.once('did-finish-load', () => resolve()));
    if (name === 'reload') webContents.reload();
    else void window.loadURL(webContents.getURL());
    await loaded;
    const newId = webContents.getOSProcessId();
    // The new process must differ from the lost one, and the bridge must be there again, which
    // shows that the preload script has run in the new page too.
    const result = [
      ...whenGone,
      webContents.isCrashed(),
      newId > 0 && newId !== lostId,
      await inPage(window, () => typeof pageBridge),
    ];
    window.destroy();
    return result;
  }, way);
  expect(result).toEqual([true, 0, false, true, 'object']);
});

test('a window may be destroyed while it opens, or while its page still talks, without a word of complaint', async () => {
  const result = await sample.run(async ({ electron: { BrowserWindow, ipcMain }, openWindow, folder }) => {
    const messages: string[] = [];
    const complain = (error: unknown) => messages.push(String(error));
    // Collects errors that nobody handles. With these listeners set, they don't end the process
    // but make the list differ from the expected empty one.
    process.on('uncaughtException', complain).on('unhandledRejection', complain);
    // Each delay lets the window get further in its opening before it is destroyed; 0 ends it
    // almost at once.
    for (const delayMs of [0, 10, 50, 100, 150]) {
      const window = new BrowserWindow({ webPreferences: { preload: `${folder}/bridge.cjs` } });
      // The load may fail because its window is destroyed, which is no complaint, so its rejection
      // is dropped here.
      window.loadURL(`http://localhost:${process.env.PORT}/page.html`).catch(() => {});
      window.setBounds({ width: 500 });
      await new Promise((resolve) => setTimeout(resolve, delayMs));
      window.destroy();
    }
    const talking = await openWindow();
    ipcMain.once('enough', () => talking.destroy());
    ipcMain.on('late', () => messages.push('heard a page that is gone'));
    // The first message destroys the window, so the second message and the title come from a page
    // that is already gone. The script ends in 1 to give a plain result.
    const code = 'pageBridge.post("enough"); pageBridge.post("late"); document.title = "Late"; 1';
    await talking.webContents.executeJavaScript(code).catch(() => {});
    // Leaves time for late messages and rejections to arrive while the listeners are still set.
    await new Promise((resolve) => setTimeout(resolve, 300));
    process.off('uncaughtException', complain).off('unhandledRejection', complain);
    return messages;
  });
  expect(result).toEqual([]);
});

test('a question to a page that closes meanwhile fails', async () => {
  const failures = await sample.run(async ({ electron: { BrowserWindow }, openWindow }) => {
    // The promise in the page never settles, so only the end of the window can end the question.
    // The failure is turned into text, so that Promise.all returns both.
    const ask = (window: Electron.BrowserWindow) =>
      window.webContents.executeJavaScript('new Promise(() => {})').catch(String);
    const open = await openWindow({ show: false });
    const answers = [ask(open)];
    // This window is destroyed while its loaded page is working on the question, the next one
    // before it has loaded any page.
    setTimeout(() => open.destroy(), 100);
    const opening = new BrowserWindow({ show: false });
    answers.push(ask(opening));
    opening.destroy();
    return Promise.all(answers);
  });
  expect(failures).toEqual([expect.stringContaining('closed'), expect.stringContaining('closed')]);
});

test('a hand can neither push a title bar under the menu bar nor a window away by its edge', async () => {
  // The right edge is at 200 + 600 = 800 and the bottom edge at 125 + 400 = 525. A pull at one
  // edge must leave the opposite one in place.
  const start = { x: 200, y: 125, width: 600, height: 400 };
  // Pairs of asked and reached bounds. The menu bar ends at 25, so a window moved to −13 stops
  // there, and a top edge pulled to 0 gives 525 − 25 = 500 in height. With a least size of 500 ×
  // 300, a left edge pulled to 700 stops at 800 − 500 = 300, and a top edge pulled to 425 stops at
  // 525 − 300 = 225.
  const cases = [
    [{ y: -13 }, { y: 25 }],
    [
      { y: 0, height: 525 },
      { y: 25, height: 500 },
    ],
    [
      { x: 700, width: 100 },
      { x: 300, width: 500 },
    ],
    [
      { y: 425, height: 100 },
      { y: 225, height: 300 },
    ],
    [
      { width: 100, height: 100 },
      { width: 500, height: 300 },
    ],
  ].map((pair) => pair.map((change) => ({ ...start, ...change })));
  const reached = await sample.run(
    async ({ desktop, openWindow }, start, asked) => {
      const window = await openWindow({ minWidth: 500, minHeight: 300 });
      const results = asked.map((bounds) => {
        // Goes back to the start by the application's own call; the next line acts as the person's
        // hand, to which the limits apply.
        window.setBounds(start);
        desktop.setWindowBounds(window.id, bounds);
        return window.getBounds();
      });
      window.destroy();
      return results;
    },
    start,
    cases.map(([asked]) => asked!),
  );
  expect(reached).toEqual(cases.map(([, expected]) => expected));
});

test('showing a minimised window brings it back', async () => {
  const state = await sample.run(async ({ openWindow }) => {
    const window = await openWindow();
    window.minimize();
    window.show();
    // Read without waiting, so show() must have restored and focused the window by the time it
    // returns.
    const seen = { isVisible: window.isVisible(), isFocused: window.isFocused() };
    window.destroy();
    return seen;
  });
  expect(state).toEqual({ isVisible: true, isFocused: true });
});
