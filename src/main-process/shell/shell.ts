import type { ShellService } from '../services';
import { checkForAppUpdates } from './app-updater';
import { buildApplicationMenu } from './application-menu';
import { isFullyAuthorized } from './authorization';
import { bootAuthenticatedApp } from './boot';
import { ensureDockIcon, reinforceDockIcon } from './dock-icon';
import { cancelQuit, continueQuit } from './quit';
import { createStatusMenu, removeStatusMenu } from './status-menu';

export const shell: ShellService = {
  isFullyAuthorized,
  bootAuthenticatedApp,
  cancelQuit,
  continueQuit,
  buildApplicationMenu,
  createStatusMenu,
  removeStatusMenu,
  ensureDockIcon,
  reinforceDockIcon,
  checkForAppUpdates,
};
