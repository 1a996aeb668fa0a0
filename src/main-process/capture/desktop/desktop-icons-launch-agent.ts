/**
 * What shows the desktop icons again when the application can't: a flag for its next start, and an agent that the
 * system runs at the next login, should the application never start again.
 */
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { app } from 'electron';

const DESKTOP_ICONS_LAUNCH_AGENT_ID = 'com.lumarek.restore-desktop-icons';

/**
 * The paths reach it as arguments: none becomes part of what the shell reads. It doesn't unload the agent, which would
 * end the script before its last line, and the Finder would be restarted at every login.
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

/** The agent of an older version leaves its own file behind, and restarts the Finder at every login. */
export const isDesktopIconsRestoreOwed = () => [getFlagPath(), getAgentPath()].some(existsSync);

export function installDesktopIconsLaunchAgent(): void {
  const [flagPath, plistPath] = [getFlagPath(), getAgentPath()];
  try {
    writeFileSync(flagPath, '1');
  } catch {
    // The agent does the same, later.
  }
  try {
    mkdirSync(path.dirname(plistPath), { recursive: true });
    const names = { label: DESKTOP_ICONS_LAUNCH_AGENT_ID, flagPath, plistPath };
    writeFileSync(plistPath, buildDesktopIconsLaunchAgentPlist(names));
  } catch (error) {
    console.error('Failed to install desktop icons LaunchAgent:', error);
  }
}

/** To be called only once the icons are back. */
export function removeDesktopIconsLaunchAgent(): void {
  for (const filePath of [getAgentPath(), getFlagPath()]) {
    try {
      rmSync(filePath, { force: true });
    } catch {
      // At worst the icons are shown once more, which changes nothing.
    }
  }
}
