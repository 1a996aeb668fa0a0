/*
 * Gathers functions from the lifecycle, launch, menu, update and window modules in one object and
 * adds no behaviour. The ShellService annotation makes the type checker reject a member that is
 * absent or has the wrong signature.
 */
import { bootAuthenticatedApp } from '../lifecycle/boot';
import { cancelQuit, continueQuit } from '../lifecycle/quit';
import type { ShellService } from '../services';
import { isFullyAuthorized } from './launch/authorization';
import { buildApplicationMenu } from './menus/application-menu';
import { createStatusMenu, removeStatusMenu } from './menus/status-menu';
import { checkForAppUpdates } from './updates/app-updater';
import { ensureDockIcon, reinforceDockIcon } from './windows/dock-icon';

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
