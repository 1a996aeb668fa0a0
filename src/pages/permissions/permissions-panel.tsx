/*
 * Shows the onboarding step that the store currently names. One Onboarding object holds the state
 * and the actions; this component subscribes to its store and passes the matching values and
 * handlers to the step. The steps never change state themselves: a click calls an Onboarding
 * action, which updates the store and so picks the next screen.
 */
import { useEffect, useState } from 'react';
import { useStore } from '#page-services/store';
import { Onboarding } from './onboarding';
import { PermissionsScreen } from './permissions-screen';
import { FreeShortcutsStep, OpenKeyboardSettingsStep, ShortcutChoiceStep } from './shortcut-steps';
import { ShortcutSummaryStep } from './shortcut-summary-step';

export function PermissionsPanel() {
  // The initializer function runs once per mount. A plain "new Onboarding()" would build another
  // store on every render.
  const [onboarding] = useState(() => new Onboarding());
  const state = useStore(onboarding.store, (all) => all);
  // Passes on the function that start() returns, so unmounting stops the timer and the listeners.
  useEffect(() => onboarding.start(), [onboarding]);
  const { busy } = state;

  switch (state.step) {
    case 'permissions':
      return (
        <PermissionsScreen
          {...state}
          onAllow={onboarding.allow}
          onContinue={onboarding.continueFromPermissions}
          onRestart={onboarding.restart}
        />
      );
    case 'shortcut-choice':
      return (
        <ShortcutChoiceStep
          busy={busy}
          onDismiss={onboarding.dismissShortcuts}
          onContinue={onboarding.beginShortcuts}
        />
      );
    case 'shortcut-setup-step1':
      return (
        <OpenKeyboardSettingsStep
          busy={busy}
          onOpenSettings={onboarding.openKeyboardSettings}
          onBack={onboarding.backToChoice}
        />
      );
    case 'shortcut-setup-step2':
      return <FreeShortcutsStep blocked={state.blocked} busy={busy} onBack={onboarding.backToFirstStep} />;
    case 'shortcut-done':
      return <ShortcutSummaryStep style={state.shortcutStyle} busy={busy} onFinish={onboarding.finish} />;
  }
}
