import type { ShortcutOnboardingState } from '#contracts/capture/permissions';
import { appState } from '../../app-state';
import { updateAppPreferences } from '../../shell/preferences/preferences-service';
import { globalShortcuts } from './global-shortcuts';
import { readSystemScreenshotConflicts } from './screenshot-shortcut-conflicts';

/** Asks the user which keys to use for the global shortcuts, unless the user has already chosen. */
export function beginShortcutPrompt(): void {
  const { shortcutOnboardingSeen, globalShortcutStyle, shortcutOnboardingStage } = appState.preferences;
  if (shortcutOnboardingSeen || globalShortcutStyle === 'command' || shortcutOnboardingStage !== 'none') return;
  updateAppPreferences({ shortcutOnboardingStage: 'prompt' });
}

export function getShortcutOnboardingState(): ShortcutOnboardingState {
  const { globalShortcutStyle, shortcutOnboardingSeen } = appState.preferences;
  // Skips the question about shortcuts for a user with the "command" style, who has already made the choice.
  if (globalShortcutStyle === 'command' && !shortcutOnboardingSeen) dismissShortcutOnboarding();
  const { shortcutOnboardingStage: stage, shortcutOnboardingSeen: isSeen } = appState.preferences;
  return { shouldShow: stage === 'prompt' && !isSeen, stage };
}

export function dismissShortcutOnboarding() {
  updateAppPreferences({ shortcutOnboardingSeen: true, shortcutOnboardingStage: 'none' });
  return { ok: true as const, globalShortcutStyle: appState.preferences.globalShortcutStyle };
}

export const getShortcutOnboardingStatus = async () => ({ blocked: await readSystemScreenshotConflicts() });

/** Starts the set-up of the "command" shortcuts, which apply immediately. Going back reverts them. */
export function beginShortcutOnboarding() {
  updateAppPreferences({
    shortcutOnboardingSeen: true,
    shortcutOnboardingStage: 'setup',
    globalShortcutStyle: 'command',
  });
  globalShortcuts.registerDockGlobalShortcuts();
  return getShortcutOnboardingStatus();
}

export function goBackInShortcutOnboarding(): void {
  updateAppPreferences({
    shortcutOnboardingSeen: false,
    shortcutOnboardingStage: 'prompt',
    globalShortcutStyle: 'option',
  });
  globalShortcuts.registerDockGlobalShortcuts();
}

export async function completeShortcutOnboarding() {
  const blocked = await readSystemScreenshotConflicts();
  if (blocked.length > 0) return { ok: false as const, blocked };
  updateAppPreferences({ shortcutOnboardingStage: 'none', globalShortcutStyle: 'command', startAtLogin: true });
  globalShortcuts.registerDockGlobalShortcuts();
  return { ok: true as const, globalShortcutStyle: 'command' as const };
}
