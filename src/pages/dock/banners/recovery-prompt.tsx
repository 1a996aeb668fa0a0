import { BinIcon } from '#shared/dock-bar/icons/dock-icons.tsx';
import { BannerAction, BannerDismissal, type BannerPlace, BannerText, DockBanner } from './dock-banner';

interface RecoveryPromptProps extends BannerPlace {
  onContinue: () => void;
  onDiscard: () => void;
}

/** Banner that offers to reopen an editor that has crashed. */
export const RecoveryPrompt = ({ onContinue, onDiscard, ...banner }: RecoveryPromptProps) => (
  <DockBanner aria-label="Recovery" {...banner}>
    <BannerText>
      <BannerDismissal aria-label="Discard Recovery" title="Discard Recovery" onClick={onDiscard}>
        <BinIcon size={13} />
      </BannerDismissal>
      Editor closed unexpectedly
    </BannerText>
    <BannerAction onClick={onContinue}>Continue Editing</BannerAction>
  </DockBanner>
);
