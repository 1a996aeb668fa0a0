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
  /** Screen Recording was granted during this run, and counts only after a restart. */
  restartPending: boolean;
  /** An action that moves the onboarding forward is running. */
  busy: boolean;
  /** The system's Screenshot shortcuts that are still on; null while unknown. */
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

/** The state of the onboarding window, and everything that the user can do in it. */
export class Onboarding {
  readonly store = createStore<OnboardingState>({
    step: 'permissions',
    statuses: DEFAULT_PERMISSION_STATUSES,
    restartPending: false,
    busy: false,
    blocked: null,
    shortcutStyle: 'option',
  });
  /** What the page's own probes have found. It counts over what the main process reads, in both directions. */
  private readonly pageVerifiedMedia: Partial<Record<MediaKind, 'granted' | 'denied'>> = {};
  private readonly bridge = getPageBridge();

  private readonly update = this.store.update;

  private get state(): OnboardingState {
    return this.store.getState();
  }

  /** Keeps the state current until the returned function is called. */
  start(): () => void {
    const checkConflicts = () => ignoreFailure(this.checkConflicts());
    let isRefreshing = false;
    // Each answer takes the main process several programs. Piled up on a busy machine, they would all time out.
    const refresh = async () => {
      if (isRefreshing) return;
      isRefreshing = true;
      const statuses = this.bridge.permissionsGetStatus().then((answer) => this.receiveStatuses(answer));
      await Promise.allSettled([statuses, this.checkConflicts()]);
      isRefreshing = false;
    };
    const timer = setInterval(refresh, POLL_MS);
    const unsubscribe = this.bridge.onPermissionsChanged((statuses) => ignoreFailure(this.receiveStatuses(statuses)));
    // The user comes back from the system's settings.
    addEventListener('focus', checkConflicts);
    void refresh();
    ignoreFailure(this.resume());
    return () => {
      clearInterval(timer);
      unsubscribe();
      removeEventListener('focus', checkConflicts);
    };
  }

  /** Runs one action at a time. One that ends the window returns "closing", and the buttons stay disabled. */
  private async whileBusy(action: () => Promise<unknown>): Promise<void> {
    if (this.state.busy) return;
    this.update({ busy: true });
    const outcome = await action().catch(() => {});
    if (outcome !== 'closing') this.update({ busy: false });
  }

  // Permissions

  private mergeStatuses = (statuses: PermissionStatuses): PermissionStatuses => ({
    ...statuses,
    ...this.pageVerifiedMedia,
  });

  private async receiveStatuses(statuses: PermissionStatuses): Promise<void> {
    this.update({ statuses: this.mergeStatuses(statuses) });
    this.update(await this.bridge.permissionsGetRestartState());
  }

  private async probe(kind: MediaKind): Promise<boolean | null> {
    const result = await probeMediaAccess(kind);
    if (!result) return null;
    this.pageVerifiedMedia[kind] = result;
    return result === 'granted';
  }

  /** Opens both devices. True when everything is granted after that, and the main process knows it. */
  private async verifyMedia(statuses: PermissionStatuses): Promise<boolean> {
    const [microphone, camera] = await Promise.all([this.probe('microphone'), this.probe('camera')]);
    this.update({ statuses: this.mergeStatuses(statuses) });
    if (!areAllGranted(this.state.statuses)) return false;
    await this.bridge.permissionsVerifyMedia({ microphone, camera });
    return true;
  }

  /** Goes on where an earlier run has stopped. */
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
    this.update({ statuses: this.mergeStatuses(statuses) });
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

  // Shortcuts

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

  /** Moves on by itself once the user has turned the system's shortcuts off. */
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
