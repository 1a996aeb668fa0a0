/*
 * Passes requests from the system and from further launches on to the handlers of links and
 * projects.
 */
import path from 'node:path';
import { app } from 'electron';
import { appWindows, isLiveWindow } from '../app-state';
import { findDeepLink, handleLumarekDeepLink } from './deep-links';
import { requestProjectOpen } from './opened-projects';

/** Answers links, project files and second launches, which can arrive before the application is ready. */
export function listenForOutsideRequests(): void {
  app.on('open-url', (event, url) => {
    event.preventDefault();
    handleLumarekDeepLink(url);
  });

  app.on('open-file', (event, filePath) => {
    event.preventDefault();
    requestProjectOpen(filePath);
  });

  app.on('second-instance', (_event, programArguments, workingFolder) => {
    const link = findDeepLink(programArguments);
    if (link) handleLumarekDeepLink(link);

    const project = programArguments.find((argument) => argument.toLowerCase().endsWith('.lumarek'));
    // Resolves a relative path against the folder of the second launch, not of this process:
    // `Walk.lumarek` from `/Projects` becomes `/Projects/Walk.lumarek`.
    if (project) requestProjectOpen(path.resolve(workingFolder, project));

    // Brings an open sign-in window to the front, even if the launch also carried a link or a
    // project.
    if (!isLiveWindow(appWindows.auth)) return;
    if (!appWindows.auth.isVisible()) appWindows.auth.show();
    appWindows.auth.focus();
  });
}
