/**
 * Restores hidden desktop icons after a crash: a flag file for the application's next start, and a launch agent for the
 * next login in case the application is never started again.
 */
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { app } from 'electron';

const DESKTOP_ICONS_LAUNCH_AGENT_ID = 'com.lumarek.restore-desktop-icons';

/**
 * Shell script that restores the icons. Its file paths are arguments, so that the shell never parses them. The script
 * must not unload its agent: that would end it before the last line, and the Finder would restart at every login.
 */
const RESTORE_SCRIPT = [
  'defaults write com.apple.finder CreateDesktop true',
  'killall Finder',
  'rm -f -- "$1" "$2"',
].join('; ');

const getFlagPath = () => path.join(app.getPath('userData'), 'desktop-icons-hidden.flag');
const getAgentPath = () =>
  path.join(app.getPath('home'), 'Library', 'LaunchAgents', `${DESKTOP_ICONS_LAUNCH_AGENT_ID}.plist`);

const escapeXml = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
const xmlString = (text: string) => `<string>${escapeXml(text)}</string>`;

interface LaunchAgentNames {
  label: string;
  flagPath: string;
  plistPath: string;
}

export function buildDesktopIconsLaunchAgentPlist({ label, flagPath, plistPath }: LaunchAgentNames): string {
  const programArguments = ['/bin/sh', '-c', RESTORE_SCRIPT, 'restore-desktop-icons', flagPath, plistPath];
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">',
    '<plist version="1.0">',
    '<dict>',
    '  <key>Label</key>',
    `  ${xmlString(label)}`,
    '  <key>ProgramArguments</key>',
    '  <array>',
    ...programArguments.map((argument) => `    ${xmlString(argument)}`),
    '  </array>',
    '  <key>RunAtLoad</key>',
    '  <true/>',
    '</dict>',
    '</plist>',
  ].join('\n');
}

/** Whether hidden desktop icons must still be restored, because a file from hiding them is left. */
export const isDesktopIconsRestoreOwed = () => [getFlagPath(), getAgentPath()].some(existsSync);

export function installDesktopIconsLaunchAgent(): void {
  const [flagPath, plistPath] = [getFlagPath(), getAgentPath()];
  try {
    writeFileSync(flagPath, '1');
  } catch {
    // Ignores that the flag file couldn't be written, because the launch agent below also restores the icons.
  }
  try {
    mkdirSync(path.dirname(plistPath), { recursive: true });
    const names = { label: DESKTOP_ICONS_LAUNCH_AGENT_ID, flagPath, plistPath };
    writeFileSync(plistPath, buildDesktopIconsLaunchAgentPlist(names));
  } catch (error) {
    console.error('Failed to install desktop icons LaunchAgent:', error);
  }
}

/** Removes the flag and the launch agent. Call this only when the icons are visible again. */
export function removeDesktopIconsLaunchAgent(): void {
  for (const filePath of [getAgentPath(), getFlagPath()]) {
    try {
      rmSync(filePath, { force: true });
    } catch {
      // Ignores that a file couldn't be deleted. At worst, the next start shows the visible icons once more.
    }
  }
}
