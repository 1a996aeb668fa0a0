import { ipcRenderer, webUtils } from 'electron';
import { messageOf } from '#contracts/base/message-of';
import type { EventChannelName, IncomingChannels, SignatureOf } from '#contracts/channels';
import type { MainBridge, MainBridgeExtras } from '#contracts/page-bridge';
import { subscribe } from './channel-members';

const send = <Name extends EventChannelName>(name: Name, ...args: Parameters<SignatureOf<IncomingChannels[Name]>>) =>
  ipcRenderer.send(name, ...args);

/** Methods of the main bridge that do more than forward a message. */
export const mainMembers: MainBridgeExtras & Pick<MainBridge, 'onCameraPreviewDevice'> = {
  isDesktopApp: true,

  getPathForFile(file) {
    try {
      return webUtils.getPathForFile(file as File) || null;
    } catch {
      return null;
    }
  },

  async findWindowSourceId(windowId) {
    try {
      const sourceIds: string[] = await ipcRenderer.invoke('get-window-source-ids');
      const id = `window:${windowId}`;
      return sourceIds.find((sourceId) => sourceId.startsWith(`${id}:`)) ?? sourceIds.find((it) => it === id) ?? null;
    } catch {
      return null;
    }
  },

  // Adds the listener before it reports that the page is ready, because the main process then sends the current camera.
  onCameraPreviewDevice(callback) {
    const unsubscribe = subscribe('camera-preview-device', (deviceId) => callback(deviceId as string | null));
    send('camera-preview-ready');
    return unsubscribe;
  },

  onCaptureEditorFlushRequest: (callback) =>
    subscribe('capture-editor:flush-request', async (payload) => {
      const token = payload as string;
      try {
        await callback();
        send('capture-editor:flush-complete', { token, ok: true });
      } catch (error) {
        send('capture-editor:flush-complete', { token, ok: false, error: messageOf(error) });
      }
    }),

  // Confirms the request to close at once, because the main process waits only three seconds for this. The user's
  // decision may take any time.
  onEditorCloseRequest: (callback) =>
    subscribe('editor:close-request', async (payload) => {
      const token = payload as string;
      try {
        send('editor:close-request-received', { token });
        send('editor:close-decision', { token, confirmed: await callback() });
      } catch (error) {
        // Agrees to close the editor after an error, so that its window doesn't stay open forever.
        send('editor:close-decision', { token, confirmed: true, error: messageOf(error) });
      }
    }),
};
