import path from 'node:path';
import { app } from 'electron';
import { appWindows, isLiveWindow } from '../app-state';
import { findDeepLink, handleLumarekDeepLink } from '../shell/launch/deep-links';
import { requestProjectOpen } from '../shell/launch/opened-projects';

function openProjectAmong(programArguments: string[], workingFolder: string): void {
  // Makes all paths absolute. This also removes the slash that shells append to a project's name, since a project is a
  // folder.
  const paths = programArguments.map((argument) => path.resolve(workingFolder, argument));
  const project = paths.find((each) => each.toLowerCase().endsWith('.lumarek'));
  if (project) requestProjectOpen(project);
}

/** Handles links, project files and further starts of the application, which may arrive before it is ready. */
export function listenForOutsideRequests(): void {
  // Searches the command line for a project, too, because "open-file" is only emitted by the Finder.
  openProjectAmong(process.argv.slice(1), process.cwd());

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

    openProjectAmong(programArguments, workingFolder);

    if (!isLiveWindow(appWindows.auth)) return;
    if (!appWindows.auth.isVisible()) appWindows.auth.show();
    appWindows.auth.focus();
  });
}
