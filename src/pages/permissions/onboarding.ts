import type { GlobalShortcutStyle } from '#contracts/application/preferences';
import type { PermissionKey, PermissionStatuses } from '#contracts/capture/permissions';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { getPageBridge } from '#page-services/page-bridge';
import { createStore } from '#page-services/store';
import { type MediaKind, probeMediaAccess } from './probe-media-access';

const POLL_MS = 1000;

type OnboardingStep =
  'permissions' | 'shortcut-choice' | 'shortcut-setup-step1' | 'shortcut-setup-step2' | 'shortcut-done';

export interface OnboardingState {
  step: OnboardingStep;
  statuses: PermissionStatuses;
  /** Whether a restart is necessary, because Screen Recording was granted while the application was running. */
  restartPending: boolean;
  /** Whether an action is running that leads to the next step. */
  busy: boolean;
  /** System shortcuts for screenshots that are still turned on, or null while unknown. */
  blocked: string[] | null;
  shortcutStyle: GlobalShortcutStyle;
}

const DEFAULT_PERMISSION_STATUSES: PermissionStatuses = {
  screenRecording: 'not-determined',
  accessibility: 'not-determined',
  microphone: 'not-determined',
  camera: 'not-determined',
};

export const areAllGranted = (statuses: PermissionStatuses) => Object.values(statuses).every((it) => it === 'granted');

const ignoreFailure = (work: Promise<unknown>) => void work.catch(() => {});

/** State of the onboarding window and functions for all its actions. */
export class Onboarding {
  readonly store = createStore<OnboardingState>({
    step: 'permissions',
    statuses: DEFAULT_PERMISSION_STATUSES,
    restartPending: false,
    busy: false,
    blocked: null,
    shortcutStyle: 'option',
  });
  /** Results of opening the devices in this page, which take precedence over the main process's status. */
  private readonly pageVerifiedMedia: Partial<Record<MediaKind, 'granted' | 'denied'>> = {};
  private readonly bridge = getPageBridge();

  private readonly update = this.store.update;

  private get state(): OnboardingState {
    return this.store.getState();
  }

  /** Keeps the state up to date. Returns a function that stops this. */
  start(): () => void {
    const checkConflicts = () => ignoreFailure(this.checkConflicts());
    let isRefreshing = false;
    // Refreshes never overlap. Each starts several programs, which would time out on a busy machine.
    const refresh = async () => {
      if (isRefreshing) return;
      isRefreshing = true;
      const statuses = this.receiveStatuses(this.bridge.permissionsGetStatus());
      await Promise.allSettled([statuses, this.checkConflicts()]);
      isRefreshing = false;
    };
    const timer = setInterval(refresh, POLL_MS);
    const unsubscribe = this.bridge.onPermissionsChanged((statuses) => ignoreFailure(this.receiveStatuses(statuses)));
    // Checks the shortcuts when the user returns from the system settings.
    addEventListener('focus', checkConflicts);
    void refresh();
    // Disables "Continue" until the window has resumed. The next step has a "Continue" in the same place, which could get
    // a click that was meant for this one.
    void this.whileBusy(() => this.resume());
    return () => {
      clearInterval(timer);
      unsubscribe();
      removeEventListener('focus', checkConflicts);
    };
  }

  /**
   * Runs an action unless another one is running. After "closing", the buttons stay disabled until the window closes.
   */
  private async whileBusy(action: () => Promise<unknown>): Promise<void> {
    if (this.state.busy) return;
    this.update({ busy: true });
    const outcome = await action().catch(() => {});
    if (outcome !== 'closing') this.update({ busy: false });
  }

  private mergeStatuses = (statuses: PermissionStatuses): PermissionStatuses => ({
    ...statuses,
    ...this.pageVerifiedMedia,
  });

  /**
   * Shows the permissions together with whether a restart is necessary. Otherwise, "Continue" would work for a moment
   * before the restart, and lead through steps whose end is refused.
   */
  private async receiveStatuses(answer: PermissionStatuses | Promise<PermissionStatuses>): Promise<void> {
    const restartState = this.bridge.permissionsGetRestartState().catch(() => ({}));
    const statuses = await answer;
    this.update({ ...(await restartState), statuses: this.mergeStatuses(statuses) });
  }

  private async probe(kind: MediaKind): Promise<boolean | null> {
    const result = await probeMediaAccess(kind);
    if (!result) return null;
    this.pageVerifiedMedia[kind] = result;
    return result === 'granted';
  }

  /**
   * Checks access by opening both devices. If all permissions are granted, informs the main process and resolves with
   * true.
   */
  private async verifyMedia(statuses: PermissionStatuses): Promise<boolean> {
    const [microphone, camera] = await Promise.all([this.probe('microphone'), this.probe('camera')]);
    this.update({ statuses: this.mergeStatuses(statuses) });
    if (!areAllGranted(this.state.statuses)) return false;
    await this.bridge.permissionsVerifyMedia({ microphone, camera });
    return true;
  }

  /** Continues at the step where the user has left an earlier onboarding. */
  private async resume(): Promise<void> {
    const [statuses, { stage, shouldShow }] = await Promise.all([
      this.bridge.permissionsGetStatus(),
      this.bridge.permissionsGetShortcutOnboardingState(),
    ]);
    if (!areAllGranted(this.mergeStatuses(statuses)) || !(await this.verifyMedia(statuses))) return;
    if (this.state.step !== 'permissions') return;
    if (stage === 'setup') this.update({ step: 'shortcut-setup-step1', blocked: null });
    else if (stage === 'prompt' && shouldShow) this.update({ step: 'shortcut-choice' });
  }

  private async requestPermission(key: PermissionKey): Promise<void> {
    let statuses = await this.bridge.permissionsRequest(key);
    if (key === 'microphone' || key === 'camera') {
      if ((await this.probe(key)) === false) await this.bridge.permissionsRequest(key, { openSettings: true });
      statuses = await this.bridge.permissionsGetStatus();
    }
    await this.receiveStatuses(statuses);
    trackEvent('permission_result', { permission: key, status: this.state.statuses[key] });
  }

  readonly allow = (key: PermissionKey) => ignoreFailure(this.requestPermission(key));

  readonly continueFromPermissions = () =>
    this.whileBusy(async () => {
      if (!(await this.verifyMedia(await this.bridge.permissionsGetStatus()))) return;
      const { stage, shouldShow } = await this.bridge.permissionsGetShortcutOnboardingState();
      if (stage === 'setup') return this.update({ step: 'shortcut-setup-step1', blocked: null });
      if (shouldShow) return this.update({ step: 'shortcut-choice' });
      const result = await this.bridge.permissionsContinue();
      return result.ok ? 'closing' : this.update({ statuses: result.statuses });
    });

  readonly restart = () =>
    this.whileBusy(async () => {
      trackEvent('permission_result', { permission: 'screenRecording', status: 'relaunch_required' });
      await this.bridge.permissionsRelaunch();
      return 'closing';
    });

  readonly dismissShortcuts = () =>
    this.whileBusy(async () => {
      const { globalShortcutStyle } = await this.bridge.permissionsDismissShortcutOnboarding();
      this.update({ step: 'shortcut-done', shortcutStyle: globalShortcutStyle });
    });

  readonly beginShortcuts = () =>
    this.whileBusy(async () => {
      const { blocked } = await this.bridge.permissionsBeginShortcutOnboarding();
      this.update({ step: 'shortcut-setup-step1', blocked });
    });

  readonly backToChoice = () => {
    this.update({ step: 'shortcut-choice', blocked: null });
    ignoreFailure(this.bridge.permissionsBackShortcutOnboarding());
  };

  readonly openKeyboardSettings = () => {
    ignoreFailure(this.bridge.permissionsOpenKeyboardShortcutSettings());
    this.update({ step: 'shortcut-setup-step2' });
    ignoreFailure(this.checkConflicts());
  };

  readonly backToFirstStep = () => this.update({ step: 'shortcut-setup-step1' });

  /**
   * Checks whether system shortcuts still use the keys of Lumarek's shortcuts. Goes to the next step once the user has
   * turned all of them off.
   */
  private async checkConflicts(): Promise<void> {
    const isWaiting = () => this.state.step === 'shortcut-setup-step2';
    if (!isWaiting()) return;
    const { blocked } = await this.bridge.permissionsGetShortcutOnboardingStatus();
    if (!isWaiting()) return;
    this.update({ blocked });
    if (blocked.length > 0) return;
    await this.whileBusy(async () => {
      const result = await this.bridge.permissionsCompleteShortcutOnboarding();
      this.update(
        result.ok ? { step: 'shortcut-done', shortcutStyle: result.globalShortcutStyle } : { blocked: result.blocked },
      );
    });
  }

  readonly finish = () =>
    this.whileBusy(async () => {
      const result = await this.bridge.permissionsFinishShortcutOnboarding();
      return result.ok ? 'closing' : this.update({ step: 'permissions', statuses: result.statuses });
    });
}
