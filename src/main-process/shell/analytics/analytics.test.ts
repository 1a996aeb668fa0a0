import { writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { createGunzip } from 'node:zlib';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appState } from '../../app-state';
import { provideServices, type services } from '../../services';
import { BrowserWindow, ipcMain } from '../../testing/electron-double';
import { temporaryFolder } from '../../testing/temporary-folder';
import { markTrustedWindow } from '../ipc/trusted-senders';
import { captureAnalyticsEvent, initializeAnalyticsForVerifiedSession, shutdownAnalytics } from './analytics';
import { registerAnalyticsChannels } from './page-analytics';

interface SentEvent {
  event: string;
  distinct_id: string;
  uuid: string;
  properties: Record<string, unknown>;
}

let service: Server;
let sent: SentEvent[];
let isSignedIn: boolean;

registerAnalyticsChannels();
const page = new BrowserWindow().webContents;
markTrustedWindow(BrowserWindow.fromWebContents(page) as never);

beforeEach(async () => {
  sent = [];
  service = createServer(async (request, response) => {
    const { batch } = JSON.parse(await text(request.pipe(createGunzip())));
    sent.push(...batch);
    const results = Object.fromEntries(batch.map(({ uuid }: SentEvent) => [uuid, { result: 'ok' }]));
    response.setHeader('Content-Type', 'application/json').end(JSON.stringify({ results }));
  });
  await new Promise<void>((listening) => service.listen(0, '127.0.0.1', listening));
  vi.stubEnv('POSTHOG_PROJECT_API_KEY', 'test-project');
  vi.stubEnv('POSTHOG_HOST', `http://127.0.0.1:${(service.address() as AddressInfo).port}`);

  isSignedIn = true;
  appState.preferences = { analyticsEnabled: true } as never;
  provideServices({
    account: {
      hasVerifiedActiveSession: () => isSignedIn,
      requireVerifiedActiveSession: () => {},
      getVerifiedUserId: () => 'user-1',
    } as typeof services.account,
  });
});
afterEach(async () => {
  await shutdownAnalytics();
  vi.unstubAllEnvs();
  service.closeAllConnections();
  service.close();
});

test('events of pages and of the main process arrive under the verified user', async () => {
  captureAnalyticsEvent('user-1', 'too_early');
  initializeAnalyticsForVerifiedSession();
  captureAnalyticsEvent('user-1', 'app_launched', {}, { shortcut_style: 'classic' });
  ipcMain.message(page, 'analytics:capture', 'tool_used', {
    tool: 'arrow',
    count: 2,
    none: null,
    nested: {},
    list: [],
  });
  for (const name of ['Tool', '1st', '_x', 'a-b', 'a b', '', 7]) ipcMain.message(page, 'analytics:capture', name);
  await shutdownAnalytics();

  expect(sent).toMatchObject([
    { event: 'app_launched', distinct_id: 'user-1', properties: { $set: { shortcut_style: 'classic' } } },
    { event: 'tool_used', distinct_id: 'user-1', properties: { tool: 'arrow', count: 2, none: null } },
  ]);
  expect(sent[1]?.properties).not.toHaveProperty('nested');
  expect(sent[1]?.properties).not.toHaveProperty('list');
  expect(sent[0]?.properties).not.toHaveProperty('$is_server');
});

test('nothing passes while analytics is off or nobody is signed in, and a cancelled quit opens it again', async () => {
  appState.preferences = { analyticsEnabled: false } as never;
  initializeAnalyticsForVerifiedSession();
  ipcMain.message(page, 'analytics:capture', 'while_off');
  appState.preferences = { analyticsEnabled: true } as never;
  initializeAnalyticsForVerifiedSession();
  isSignedIn = false;
  ipcMain.message(page, 'analytics:capture', 'signed_out');
  ipcMain.message(page, 'analytics:exception', { source: 'js_error' });
  isSignedIn = true;
  await shutdownAnalytics();
  expect(sent).toEqual([]);

  initializeAnalyticsForVerifiedSession();
  ipcMain.message(page, 'analytics:capture', 'after_the_quit');
  await shutdownAnalytics();
  expect(sent).toMatchObject([{ event: 'after_the_quit' }]);
});

test('an error of a page arrives redacted, without lines of the files that its stack names', async () => {
  const diary = path.join(temporaryFolder(), 'diary.txt');
  writeFileSync(diary, 'a private line\n');
  initializeAnalyticsForVerifiedSession();
  ipcMain.message(page, 'analytics:exception', { source: 'made_up', message: 'dropped' });
  ipcMain.message(page, 'analytics:exception', { source: 'js_error', message: ' ', stack: ' ' });
  ipcMain.message(page, 'analytics:exception', {
    source: 'renderer_crash',
    name: 'TypeError',
    message: 'no file /Users/ann/x',
    stack: `TypeError: no file\n    at read (${diary}:1:1)`,
    componentStack: 'at Dock',
    other: 'dropped',
  });
  await shutdownAnalytics();

  const [plain, crash] = sent.map(({ properties }) => properties);
  expect(sent).toHaveLength(2);
  expect(plain).toMatchObject({
    $exception_list: [{ type: 'Error', value: 'Unknown error' }],
    error_source: 'js_error',
    error_handled: false,
    app_version: '1.0.0',
  });
  expect(crash).toMatchObject({
    $exception_list: [{ type: 'TypeError', value: 'no file <local-path>', stacktrace: { frames: [{ lineno: 1 }] } }],
    error_handled: true,
    component_stack: 'at Dock',
  });
  expect(crash).not.toHaveProperty('other');
  expect(JSON.stringify(crash)).not.toContain('private');
});
