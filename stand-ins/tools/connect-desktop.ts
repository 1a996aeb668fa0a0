import { WebSocket as NodeWebSocket } from 'ws';
import { DesktopConnection } from '../desktop/page/desktop-connection';
import type { SystemState } from './system-state';

/** Connects to the desktop, which has the application's windows, the pointer and the clipboard. */
export async function connectDesktop({ desktopAddress }: SystemState): Promise<DesktopConnection> {
  if (!desktopAddress) throw new Error('No desktop runs.');
  const socket = new NodeWebSocket(`${desktopAddress.replace('http', 'ws')}socket`);
  socket.on('error', () => {});
  return DesktopConnection.open(socket as unknown as WebSocket);
}
