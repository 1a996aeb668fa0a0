import { EventEmitter } from 'node:events';

/** Installs nothing: the application only listens for the restart that would follow. */
export const autoUpdater = new EventEmitter();
