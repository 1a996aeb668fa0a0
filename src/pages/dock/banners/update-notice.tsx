/*
 * Renders one of two notices about an update, depending on `state`. The one for a waiting update
 * only offers a restart. The one for an installed update can be dismissed at once, or leave with
 * an animation after its changes have been opened, in which case a timer calls `onDismiss`.
 */
import { X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { BannerAction, BannerDismissal, type BannerPlace, BannerText, DockBanner } from './dock-banner';

/**
 * Time in milliseconds between a click on "See changes" and the call of `onDismiss`.
 */
const LEAVE_MS = 160;

/** A circular arrow whose second half is dotted. */
const UpdateIcon = () => (
  <svg
    aria-hidden
    width="16"
    height="16"
    viewBox="0 0 16 16"
    fill="none"
    stroke="white"
    strokeWidth="1.5"
    strokeLinecap="round"
    strokeLinejoin="round"
  >
    <path d="M2.25 8a5.75 5.75 0 0 1 10.9-2.55M13.5 2.4l-.25 3.1-3.1-.25" />
    <path opacity="0.4" strokeDasharray="1 3" d="M13.6 9.3A5.75 5.75 0 0 1 3 10.85" />
  </svg>
);

interface UpdateNoticeProps extends BannerPlace {
  state: 'restart-required' | 'updated';
  onRestart: () => void;
  onDismiss: () => void;
  onSeeChanges: () => void;
}

/** Banner for an update that is ready to be installed, or was just installed. */
export function UpdateNotice({ state, onRestart, onDismiss, onSeeChanges, ...banner }: UpdateNoticeProps) {
  const [isLeaving, setLeaving] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the notice leaves once
  useEffect(() => {
    // `onDismiss` is left out of the dependencies, because a new function from the parent would
    // otherwise restart the wait on every render.
    if (!isLeaving) return;
    const end = setTimeout(onDismiss, LEAVE_MS);
    // Also runs on unmounting, so `onDismiss` isn't called for a notice that is already gone.
    return () => clearTimeout(end);
  }, [isLeaving]);

  if (state === 'restart-required') {
    return (
      <DockBanner aria-label="Update" style={{ width: 255 }} {...banner}>
        <BannerText>
          <UpdateIcon />
          New update available
        </BannerText>
        <BannerAction style={{ width: 65, padding: 0 }} onClick={onRestart}>
          Restart
        </BannerAction>
      </DockBanner>
    );
  }
  // Leaving makes the banner inert, so the second half of a double click can't open the notes
  // again.
  const seeChanges = () => {
    setLeaving(true);
    onSeeChanges();
  };
  return (
    <DockBanner aria-label="Update" style={{ width: 238 }} isLeaving={isLeaving} {...banner}>
      <BannerText>
        <BannerDismissal aria-label="Dismiss update confirmation" onClick={onDismiss}>
          <X size={12} />
        </BannerDismissal>
        App updated
      </BannerText>
      <BannerAction style={{ width: 99, padding: 0 }} onClick={seeChanges}>
        See changes
      </BannerAction>
    </DockBanner>
  );
}
