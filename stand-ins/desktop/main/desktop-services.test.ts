/*
 * Drives one sample Electron application on a simulated desktop and checks what its menus,
 * shortcuts, dialogs, files, clipboard, encryption, pictures and displays report. Each test hands
 * `sample.run` a function that gets Electron's modules and `desktop`, through which the test plays
 * the person and the operating system; the returned value is then compared outside. Values from
 * outside, such as paths, go in as an additional argument. The application is started once, so
 * settings like the application menu outlive a test, and each test destroys the windows it opened.
 */
import { chmodSync, existsSync, mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { endSamples, type SampleApplication, startSample } from '../testing/sample-application';

let sample: SampleApplication;

beforeAll(async () => {
  sample = await startSample();
});
afterAll(endSamples);

test('menu items are clicked in the menu bar, under a status icon and by their keys', async () => {
  const clicks = await sample.run(async ({ electron: { Menu, Tray, nativeImage }, desktop, openWindow, inPage }) => {
    const log: string[] = [];
    const click = (label: string) => () => log.push(label);
    // Later lines find items by position: View is entry 2 of the bar, Disabled is entry 2 of its
    // submenu and Box is entry 3.
    const template: Electron.MenuItemConstructorOptions[] = [
      { role: 'appMenu' },
      { role: 'editMenu' },
      {
        label: 'View',
        submenu: [
          { label: 'Dashboard', accelerator: 'CmdOrCtrl+Shift+L', click: click('dashboard') },
          { label: 'Taken', accelerator: 'CmdOrCtrl+K', click: click('taken') },
          { label: 'Disabled', enabled: false, accelerator: 'CmdOrCtrl+0', click: click('disabled') },
          { label: 'Box', type: 'checkbox', checked: false, click: (item) => log.push(`box ${item.checked}`) },
        ],
      },
    ];
    Menu.setApplicationMenu(Menu.buildFromTemplate(template));
    const tray = new Tray(nativeImage.createEmpty());
    tray.setContextMenu(Menu.buildFromTemplate([{ label: 'Record', click: click('record') }]));

    const window = await openWindow();
    // The page claims every K for itself, so the item with CmdOrCtrl+K must stay unclicked and
    // "taken" must not appear in the log. The other keys pass through the page unhandled.
    await inPage(window, () => addEventListener('keydown', (event) => event.key === 'k' && event.preventDefault()));
    const press = (key: string, code: string, modifiers: object) =>
      desktop.sendKey({ type: 'down', key, code, modifiers: { meta: true, ...modifiers } });
    // Reads the submenu anew on each call, so that the check mark is looked up after the click and
    // not before it.
    const view = () => desktop.state.applicationMenu[2]!.submenu;
    // The box is already switched when its function runs: it starts unchecked, and the handler
    // logs "box true".
    desktop.clickMenuItem(view()[3]!.id);
    desktop.clickMenuItem(desktop.state.trays[0]!.menu[0]!.id);
    // Clicking a disabled item has no effect, neither here by its id nor below by its key 0.
    desktop.clickMenuItem(view()[2]!.id);
    await press('L', 'KeyL', { shift: true });
    await press('k', 'KeyK', {});
    await press('0', 'Digit0', {});
    // Waits at least once even if "dashboard" is already there, which gives a wrongly clicked item
    // 50 ms to show up in the log.
    do await new Promise((resolve) => setTimeout(resolve, 50));
    while (!log.includes('dashboard'));
    const state = [view()[3]!.isChecked, desktop.state.applicationMenu[0]!.label, view()[0]!.accelerator];
    // Must come before the return, which counts the trays that are left and expects 0.
    tray.destroy();
    window.destroy();
    return { log, state, trays: desktop.state.trays.length };
  });
  expect(clicks).toEqual({
    log: ['box true', 'record', 'dashboard'],
    state: [true, 'Sample', 'CmdOrCtrl+Shift+L'],
    trays: 0,
  });
});

test('standard items that can do nothing on this desktop are shown disabled', async () => {
  const disabled = await sample.run(({ electron: { Menu }, desktop }) => {
    // One role of each sort: reloading has an action here, while the developer tools are marked as
    // missing in the table of roles.
    const view: Electron.MenuItemConstructorOptions[] = [{ role: 'reload' }, { role: 'toggleDevTools' }];
    Menu.setApplicationMenu(Menu.buildFromTemplate([{ role: 'appMenu' }, { label: 'View', submenu: view }]));
    const items = desktop.state.applicationMenu.flatMap(({ submenu }) => submenu);
    return items.filter(({ isEnabled }) => !isEnabled).map(({ label }) => label);
  });
  // In menu order: the first two come from the submenu that the role `appMenu` brings along, the
  // third from View.
  expect(disabled).toEqual(['Services', 'Hide Others', 'Toggle Developer Tools']);
});

test('a global shortcut is heard before any page, unless another application holds it', async () => {
  const result = await sample.run(async ({ electron: { globalShortcut }, desktop, openWindow, inPage }) => {
    const window = await openWindow();
    await inPage(window, () => {
      // This function runs in the page, so `window` is the page's global object here, not the
      // Electron window of the same name outside.
      Object.assign(window, { keys: [] });
      addEventListener('keydown', ({ key }) => (window as unknown as { keys: string[] }).keys.push(key));
    });
    let heard = 0;
    // Has to precede the registration, which compares the wanted keys with those of other
    // applications at that moment.
    desktop.change('shortcutsOfOthers', ['Alt+1']);
    // Gives true, false, false: Escape is free, Alt+1 belongs to another application, and "Esc" is
    // parsed to the same keys as the "Escape" just registered.
    const registered = ['Escape', 'Alt+1', 'Esc'].map((keys) => globalShortcut.register(keys, () => (heard += 1)));
    let refusal = '';
    try {
      // Keys that can't be parsed throw a TypeError, unlike taken keys, for which the result is
      // merely false.
      globalShortcut.register('Nonsense+9', () => {});
    } catch (error) {
      refusal = (error as Error).name;
    }
    const press = () => desktop.sendKey({ type: 'down', key: 'Escape', code: 'Escape' });
    // The shortcut takes this first press, so the page doesn't see it. Its callback runs in a
    // later task, which is why `heard` is read only at the end, after more awaits.
    const takers = [await press()];
    globalShortcut.unregisterAll();
    // With no shortcut left, the same key reaches the page. Two presses therefore give one count
    // in `heard` and one entry in `keys`.
    takers.push(await press());
    const keys = await inPage(window, () => (window as unknown as { keys: string[] }).keys);
    window.destroy();
    return { registered, refusal, heard, takers: takers.map((taker) => taker === 'shortcut'), keys };
  });
  expect(result).toEqual({
    registered: [true, false, false],
    refusal: 'TypeError',
    heard: 1,
    takers: [true, false],
    keys: ['Escape'],
  });
});

test('dialogs wait for a person, take prepared answers, and fail a test that did not foresee them', async () => {
  const answers = await sample.run(async ({ electron: { dialog }, desktop }) => {
    const question = { message: 'Keep the recording?', buttons: ['Keep', 'Cancel'], defaultId: 0 };
    // Not awaited, because the promise settles only once the dialog is answered below; awaiting it
    // here would never end.
    const waiting = dialog.showMessageBox(question);
    // The dialog is listed at once, since `showMessageBox` runs up to its question before it first
    // yields.
    const [shown] = desktop.state.dialogs;
    // No `cancelId` is given, so the button is found by its label: "Cancel" has index 1.
    const cancelButton = shown?.kind === 'message' ? shown.cancelButton : null;
    desktop.answerDialog(shown!.id, { button: 1 });
    const results: unknown[] = [cancelButton, (await waiting).response];
    // Prepared answers are used up in order. The open dialog takes the path, and the save dialog
    // takes the empty list, which counts as cancelled.
    desktop.answerNextDialog({ paths: ['/tmp/a.png'] });
    desktop.answerNextDialog({ paths: [] });
    results.push(await dialog.showOpenDialog({ properties: ['openFile'] }), await dialog.showSaveDialog({}));
    desktop.refusesUnexpectedDialogs = true;
    // Both outcomes become a string, so a dialog that was wrongly answered would fail the
    // comparison instead of throwing here.
    results.push(await dialog.showMessageBox(question).then(String, ({ message }: Error) => message));
    // The desktop is shared with the following tests, whose dialogs would otherwise be refused as
    // well.
    desktop.refusesUnexpectedDialogs = false;
    return results;
  });
  expect(answers).toEqual([
    1,
    1,
    { canceled: false, filePaths: ['/tmp/a.png'] },
    { canceled: true, filePath: '' },
    'A message dialog opened that the test does not answer: "Keep the recording?"',
  ]);
});

test('a window that is asked to close ends its panels, though it may stay', async () => {
  const project = path.join(sample.home, 'Walk.lumarek');
  // The project has to exist as a folder, because the save panel treats an existing folder
  // differently from a new name.
  mkdirSync(project);
  const answers = await sample.run(async ({ electron: { dialog }, openWindow }, defaultPath) => {
    const window = await openWindow();
    const filters = [{ name: 'Project', extensions: ['lumarek'] }];
    // All three are open at once on the same window. The first path leaves the project again
    // through "..", so it resolves to Run.lumarek in the home folder, where nothing exists yet.
    const panels = [
      dialog.showSaveDialog(window, { defaultPath: `${defaultPath}/../Run.lumarek` }),
      dialog.showSaveDialog(window, { defaultPath, filters }),
      dialog.showMessageBox(window, { message: 'Restart?', buttons: ['Restart', 'Later'], cancelId: 1 }),
    ];
    // Keeps the window open, which shows that the panels end on the request to close and not
    // because the window is gone.
    window.once('close', (event) => event.preventDefault());
    window.close();
    // Nobody answers these panels, so this settles only because closing ended them: the save
    // panels with their proposed paths, the message with its `cancelId` 1.
    const given = await Promise.all(panels);
    window.destroy();
    return given;
  }, project);
  expect(answers).toEqual([
    { canceled: false, filePath: path.join(sample.home, 'Run.lumarek') },
    // Proposes a path inside the existing project, which is an ordinary folder for the save panel.
    { canceled: false, filePath: path.join(project, 'Untitled.lumarek') },
    { response: 1, checkboxChecked: false },
  ]);
});

test('a file that the person picks or drops gives its path to the page', async () => {
  const file = path.join(sample.home, 'clip.mp4');
  writeFileSync(file, 'video');
  const paths = await sample.run(async ({ desktop, openWindow, inPage }, picked) => {
    const window = await openWindow({ x: 0, y: 0, width: 400, height: 400 });
    await inPage(window, () => {
      // The input lies near the top left corner, so the click at 20, 20 hits it, while the drop at
      // 300, 300 misses it and reaches the page's own listener.
      document.body.innerHTML = '<input type="file" style="position: fixed; width: 200px; height: 100px">';
      const paths: string[] = [];
      Object.assign(window, { paths });
      const remember = (files: FileList | null) => paths.push(...[...(files ?? [])].map(pageBridge.pathOf));
      document.querySelector('input')!.onchange = ({ target }) => remember((target as HTMLInputElement).files);
      // A browser fires `drop` only where `dragover` was cancelled.
      addEventListener('dragover', (event) => event.preventDefault());
      addEventListener('drop', (event) => {
        event.preventDefault();
        remember(event.dataTransfer!.files);
      });
      // A file made by the page itself has no place on disk, so its path is the empty string, the
      // first of the three results.
      paths.push(pageBridge.pathOf(new File(['own'], 'own.txt')));
    });
    // Prepared before the click, because the click is what opens the file dialog.
    desktop.answerNextDialog({ paths: [picked] });
    await desktop.sendPointer({ type: 'down', x: 20, y: 20, button: 'left', buttons: 1 });
    await desktop.sendPointer({ type: 'up', x: 20, y: 20, button: 'left' });
    const result = () => inPage(window, () => (window as unknown as { paths: string[] }).paths);
    // The list already holds the empty path, so a length of 2 means that the picked file has
    // arrived.
    while ((await result()).length < 2) await new Promise((resolve) => setTimeout(resolve, 20));
    await desktop.dropFiles([picked], { x: 300, y: 300 });
    const all = await result();
    window.destroy();
    return all;
  }, file);
  expect(paths).toEqual(['', file, file]);
});

test('the clipboard holds one thing at a time, and pages share it by their keys', async () => {
  const result = await sample.run(async ({ electron: { clipboard }, desktop, openWindow, inPage }) => {
    const window = await openWindow();
    await inPage(window, () => {
      document.body.innerHTML = '<textarea></textarea>';
      document.querySelector('textarea')!.focus();
    });
    const text = () => inPage(window, () => document.querySelector('textarea')!.value);
    const command = (key: string) =>
      desktop.sendKey({ type: 'down', key, code: `Key${key.toUpperCase()}`, modifiers: { meta: true } });
    clipboard.writeBuffer('public.png', Buffer.from('picture'));
    // Replaces the picture written just before, so only the kind "text" is left.
    clipboard.writeText('from the application');
    const kinds = Object.keys(desktop.state.clipboard);
    await command('v');
    const pasted = await text();
    // Sent without modifiers, these are typed behind the pasted text. The same "a" with the
    // command key selects everything in the next step.
    for (const key of ['!', 'a']) await desktop.sendKey({ type: 'down', key, code: '' });
    await command('a');
    await command('c');
    const copied = clipboard.readText();
    window.destroy();
    return { kinds, pasted, copied };
  });
  expect(result).toEqual({
    kinds: ['text'],
    pasted: 'from the application',
    copied: 'from the application!a',
  });
});

test('a locked text opens with its key alone', async () => {
  const locked = await sample.run(({ electron: { safeStorage } }) => {
    // The first letter isn't ASCII, so the round trip also covers the text encoding.
    const secret = safeStorage.encryptString('über secret');
    return { secret, text: safeStorage.decryptString(secret), again: safeStorage.encryptString('über secret') };
  });
  expect(locked.text).toBe('über secret');
  expect(Buffer.from(locked.secret).includes('secret')).toBe(false);
  // Encrypting the same text twice must give different bytes.
  expect(Buffer.from(locked.secret).equals(Buffer.from(locked.again))).toBe(false);

  const userData = await sample.run(({ electron: { app } }) => app.getPath('userData'));
  const keyFile = path.join(userData, readdirSync(userData).find((name) => name.includes('Key'))!);
  // The mask drops the file type and keeps the permission bits: reading and writing for the owner,
  // nothing for others.
  expect(statSync(keyFile).mode & 0o777).toBe(0o600);
  // From here on the earlier text must not open, so the application can't go on using a key that
  // it remembers.
  rmSync(keyFile);
  const open = (secret: Uint8Array) =>
    sample.run(({ electron: { safeStorage } }, bytes) => {
      // Caught inside the application and returned as text, so that success and failure can both
      // be compared outside.
      try {
        return safeStorage.decryptString(Buffer.from(bytes));
      } catch (error) {
        return `failed: ${(error as Error).message}`;
      }
    }, secret);
  expect(await open(locked.secret)).toMatch(/^failed: Error while decrypting/);
  if (existsSync(keyFile)) chmodSync(keyFile, 0o600);
});

test('pictures are measured in points, cropped, scaled and told from damaged ones', async () => {
  const result = await sample.run(({ electron: { nativeImage } }) => {
    const bitmap = Buffer.alloc(8 * 4 * 4, 0xff);
    // Marks the pixel at x 5, y 2. Rows have 8 pixels of 4 bytes, so it begins at byte (2 * 8 + 5)
    // * 4 = 84.
    bitmap.set([10, 20, 30, 255], (2 * 8 + 5) * 4);
    const png = nativeImage.createFromBitmap(bitmap, { width: 8, height: 4 }).toPNG();
    // At scale factor 2, the 8 by 4 pixels measure 4 by 2 points. The cropping of this image is
    // also given in points.
    const image = nativeImage.createFromBuffer(png, { scaleFactor: 2 });
    const pixel = nativeImage.createFromBuffer(png).crop({ x: 5, y: 2, width: 1, height: 1 });
    return {
      size: image.getSize(),
      cropped: image.crop({ x: 1, y: 0, width: 2, height: 2 }).getSize(),
      resized: nativeImage.createFromBuffer(png).resize({ width: 4 }).getSize(),
      pixel: [...pixel.toBitmap()],
      isDamagedEmpty: nativeImage.createFromBuffer(png.subarray(0, png.length - 6)).isEmpty(),
      isMissingEmpty: nativeImage.createFromPath('/nowhere.png').isEmpty(),
    };
  });
  // Resizing to width 4 keeps the proportions of 8 by 4, hence height 2. A PNG without its last 6
  // bytes and a missing file both give an empty image instead of an error.
  expect(result).toEqual({
    size: { width: 4, height: 2 },
    cropped: { width: 2, height: 2 },
    resized: { width: 4, height: 2 },
    pixel: [10, 20, 30, 255],
    isDamagedEmpty: true,
    isMissingEmpty: true,
  });
});

test('displays, power and permissions change while the application runs', async () => {
  const events = await sample.run(async ({ electron: { powerMonitor, screen, systemPreferences }, desktop }) => {
    const log: unknown[] = [];
    // The count is taken inside the listener, so it shows that the list of displays is already up
    // to date when the event comes.
    screen.on('display-added', (_event, { id }) => log.push(['added', id, screen.getAllDisplays().length]));
    screen.on('display-removed', (_event, { id }) => log.push(['removed', id, screen.getAllDisplays().length]));
    screen.on('display-metrics-changed', (_event, { id, size }) => log.push(['changed', id, size.width]));
    powerMonitor.on('thermal-state-change', (details) => log.push(details));
    powerMonitor.on('on-battery', () => log.push('on battery'));
    const [first] = desktop.state.displays;
    const bounds = { x: 1600, y: 0, width: 1024, height: 768 };
    desktop.change('displays', [first!, { ...first!, id: 7, bounds, workArea: bounds }]);
    // The point lies right of both displays, and display 7 reaches furthest, to 2624. The
    // rectangle spans 1500 to 2524, of which 924 lie on display 7 and 100 to the left of it.
    log.push(
      screen.getDisplayNearestPoint({ x: 5000, y: 10 }).id,
      screen.getDisplayMatching({ ...bounds, x: 1500 }).id,
    );
    // One change with two effects: display 7 is left out and the first one gets narrower. The
    // removal is reported first.
    desktop.change('displays', [{ ...first!, bounds: { ...first!.bounds, width: 800 } }]);
    desktop.patch('power', { thermalState: 'serious', isOnBattery: true });
    desktop.patch('permissions', { microphone: 'not-determined', grantsWhenAsked: false });
    // Asking settles an undecided permission: the person refuses, so the result is false and the
    // status read afterwards is "denied".
    log.push(await systemPreferences.askForMediaAccess('microphone'));
    log.push(systemPreferences.getMediaAccessStatus('microphone'));
    return log;
  });
  expect(events).toEqual([
    ['added', 7, 2],
    7,
    7,
    ['removed', 7, 1],
    ['changed', 1, 800],
    { state: 'serious' },
    'on battery',
    false,
    'denied',
  ]);
});

test('a file dragged out of a window is held until it is dropped', async () => {
  const dropped = await sample.run(
    async ({ electron: { nativeImage }, desktop, openWindow, inPage }, file) => {
      const source = await openWindow({ x: 0, y: 0, width: 200, height: 200 });
      // Leaves a gap between the windows: the target spans 300 to 500, so the drop at 350, 50 can
      // only fall into it.
      const target = await openWindow({ x: 300, y: 0, width: 200, height: 200 });
      await inPage(target, () => {
        addEventListener('dragover', (event) => event.preventDefault());
        addEventListener('drop', (event) => {
          // The title carries the path out of the page, where it is read after the drop.
          document.title = pageBridge.pathOf(event.dataTransfer!.files[0]!);
        });
      });
      const icon = nativeImage.createFromBitmap(Buffer.alloc(4), { width: 1, height: 1 });
      source.webContents.startDrag({ file, icon });
      // Read before the drop, while the desktop still holds the file.
      const held = desktop.state.fileDrag?.paths;
      await desktop.endFileDrag({ x: 350, y: 50 });
      const title = await inPage(target, () => document.title);
      source.destroy();
      target.destroy();
      return [held, title];
    },
    path.join(sample.home, 'clip.mp4'),
  );
  const file = path.join(sample.home, 'clip.mp4');
  expect(dropped).toEqual([[file], file]);
});
