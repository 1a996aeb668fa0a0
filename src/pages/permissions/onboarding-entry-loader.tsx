/*
 * Asks the main process for the onboarding entry and shows a waiting text, an error with a retry
 * button, or the permissions panel. The answer's content is not used; its arrival alone switches
 * to the panel.
 */
import { useCallback, useEffect, useState } from 'react';
import { offeredBridge } from '#page-services/page-bridge';
import { GateFrame } from '#shared/gate/gate-window.tsx';
import { Button } from '#ui-kit/buttons/button.tsx';
import styles from './onboarding.module.css';
import { PermissionsPanel } from './permissions-panel';

/** Shows the onboarding after the main process has confirmed that the user is signed in. */
export function OnboardingEntryLoader() {
  const [entry, setEntry] = useState<'loading' | 'failed' | 'loaded'>('loading');
  // If the bridge doesn't offer this call, nothing happens and the waiting text stays. A request
  // can fail after another one has succeeded, so a failure never replaces a loaded panel. During a
  // retry the error stays visible until the answer arrives.
  const load = useCallback(() => {
    offeredBridge()
      .permissionsGetOnboardingEntry?.()
      .then(
        () => setEntry('loaded'),
        () => setEntry((current) => (current === 'loaded' ? current : 'failed')),
      );
  }, []);
  useEffect(load, [load]);

  if (entry === 'loaded') return <PermissionsPanel />;
  return (
    <GateFrame height={650} hasCloseButton={false}>
      <p role="status" className={styles.status}>
        {entry === 'failed' ? 'Could not load your onboarding.' : 'Getting things ready…'}
      </p>
      {entry === 'failed' && (
        <Button tone="secondary" onClick={load}>
          Try again
        </Button>
      )}
    </GateFrame>
  );
}
