import { BinIcon } from '#shared/dock-bar/icons/dock-icons.tsx';
import { BannerAction, BannerDismissal, type BannerPlace, BannerText, DockBanner } from './dock-banner';

interface RecoveryPromptProps extends BannerPlace {
  isWaiting: boolean;
  onContinue: () => void;
  onDiscard: () => void;
}

/** Banner that offers to continue the work of a crashed editor, or with a recording that isn't in an editor. */
export const RecoveryPrompt = ({ isWaiting, onContinue, onDiscard, ...banner }: RecoveryPromptProps) => (
  <DockBanner aria-label="Recovery" {...banner}>
    <BannerText>
      <BannerDismissal aria-label="Discard Recovery" title="Discard Recovery" onClick={onDiscard}>
        <BinIcon size={13} />
      </BannerDismissal>
      {isWaiting ? 'A recording is waiting' : 'Editor closed unexpectedly'}
    </BannerText>
    <BannerAction onClick={onContinue}>Continue Editing</BannerAction>
  </DockBanner>
);
