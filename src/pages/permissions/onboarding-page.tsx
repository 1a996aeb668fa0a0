import './onboarding-page.css';
import { useEffect, useState } from 'react';
import type { PermissionKey, PermissionStatuses } from '#contracts/capture/permissions';
import { getPageBridge } from '#page-services/page-bridge';
import { Button } from '#ui-kit/buttons/button.tsx';
import { GatePanel } from '#ui-kit/layout/gate-panel.tsx';
import { showPage } from '#ui-kit/layout/show-page.tsx';

const labels: Record<PermissionKey, string> = {
  screenRecording: 'Screen recording',
  accessibility: 'Accessibility',
  microphone: 'Microphone',
  camera: 'Camera',
};

function OnboardingPage() {
  const [statuses, setStatuses] = useState<PermissionStatuses>();

  useEffect(() => {
    const bridge = getPageBridge();
    bridge.permissionsGetStatus().then(setStatuses);
    return bridge.onPermissionsChanged(setStatuses);
  }, []);

  const isEverythingAllowed = statuses && Object.values(statuses).every((status) => status === 'granted');

  const finish = async () => {
    await getPageBridge().permissionsDismissShortcutOnboarding();
    const result = await getPageBridge().permissionsContinue();
    if (!result.ok) setStatuses(result.statuses);
  };

  return (
    <GatePanel title="Welcome to Lumarek">
      <p>To capture your screen and your voice, Lumarek needs these permissions.</p>
      <ul className="permissions">
        {statuses &&
          (Object.keys(labels) as PermissionKey[]).map((key) => (
            <li key={key}>
              {labels[key]}
              <span className={statuses[key]}>{statuses[key] === 'granted' ? 'Allowed' : 'Missing'}</span>
            </li>
          ))}
      </ul>
      <Button disabled={!isEverythingAllowed} onClick={finish}>
        Continue
      </Button>
    </GatePanel>
  );
}

showPage(<OnboardingPage />);
