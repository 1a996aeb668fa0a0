import { useEffect, useState } from 'react';
import { getPageBridge } from '#page-services/page-bridge';
import { GatePanel } from '#ui-kit/layout/gate-panel.tsx';
import { showPage } from '#ui-kit/layout/show-page.tsx';

function SignInPage() {
  const [notice, setNotice] = useState<string | null>(null);

  useEffect(() => {
    const bridge = getPageBridge();
    const unsubscribe = bridge.onAuthNotice(setNotice);
    bridge.authConsumeNotice().then((waiting) => waiting && setNotice(waiting));
    bridge.authNotifyReady();
    return unsubscribe;
  }, []);

  return (
    <GatePanel title="Sign in to Lumarek">
      <p>Your screenshots, recordings and shared links belong to your account.</p>
      {notice && <p role="alert">{notice}</p>}
    </GatePanel>
  );
}

showPage(<SignInPage />);
