/*
 * Tests `RemoteDesktop` against a real `Desktop` in the same process, connected through the served
 * page's socket. The tests change `desktop` as an application would and act through `remote` as a
 * person would. Each test gets new ones, because an unexpected dialog makes a `RemoteDesktop` fail
 * for good.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopMenuItem, MessageDialog } from '../desktop-records';
import { Desktop } from '../desktop-state';
import { type DesktopPage, serveDesktopPage } from '../page/serve-desktop-page';
import { USUAL_LIMIT_MS } from './deadline';
import { RemoteDesktop } from './remote-desktop';

let desktop: Desktop;
let page: DesktopPage;
let remote: RemoteDesktop;

beforeEach(async () => {
  desktop = new Desktop();
  page = await serveDesktopPage(desktop, { port: 0, token: 'test', screen: null });
  remote = await RemoteDesktop.connect(page.address);
});
afterEach(() => page.close());

const question = { kind: 'message', message: 'Keep the changes?', buttons: ['Save', 'Cancel'], cancelButton: 1 };
/**
 * Takes a new id each time, because `RemoteDesktop` skips dialogs whose id it has seen.
 */
const ask = () => desktop.ask({ ...question, id: desktop.nextId(), title: '', detail: '' } as MessageDialog);

test('a dialog that was expected gets its answer', async () => {
  const expected = remote.expectDialog();
  const answer = ask();
  const dialog = await expected;
  expect(dialog.text).toBe('Keep the changes?');
  // Fails in `choose` before anything is sent, so the dialog stays open. The next attempt reaches
  // the desktop, which refuses it while the application isn't active.
  await expect(dialog.choose('Delete')).rejects.toThrow('but: Save, Cancel');
  await expect(dialog.choose('Save')).rejects.toThrow('not active');
  desktop.patch('application', { isActive: true });
  await dialog.choose('Save');
  await expect(answer).resolves.toEqual({ button: 0 });
});

test('any other dialog ends every wait at once, and everything after it', async () => {
  // The limit of a minute ensures that the dialog ends this wait, not the time limit.
  const waiting = remote.until('something that never comes', () => false, 60_000);
  void ask();
  await expect(waiting).rejects.toThrow('does not expect: Keep the changes?');
  await expect(remote.call('activate')).rejects.toThrow('does not expect');
});

test('a menu item is clicked by its labels, and a wrong one is told with what is there', async () => {
  const item = (id: number, label: string, submenu: object[] = []) =>
    ({ id, label, isEnabled: true, submenu }) as DesktopMenuItem;
  desktop.change('applicationMenu', [item(1, 'File', [item(2, 'Open'), { ...item(3, 'Save'), isEnabled: false }])]);
  const clicked: number[] = [];
  desktop.on('menuItemClicked', (id) => clicked.push(id));
  await remote.menu('File', 'Open');
  expect(clicked).toEqual([2]);

  // Fakes only the clock that `until` reads. Its pauses between attempts and the socket need real
  // timers.
  vi.useFakeTimers({ toFake: ['Date'] });
  const failure = (...labels: string[]) => {
    // The start time is noted before this call returns, so the clock can jump right after it. The
    // second attempt then sees 10,000,000 ms waited against a limit of 10,000 ms and reports the
    // last error.
    const click = remote.menu(...labels);
    // Waits far longer than the limit, which is extended on a busy machine.
    vi.advanceTimersByTime(1000 * USUAL_LIMIT_MS);
    return expect(click).rejects;
  };
  await failure('File', 'Close').toThrow('Instead of "Close" it has: Open, Save.');
  await failure('File', 'Save').toThrow('"Save" is disabled.');
  vi.useRealTimers();
});
