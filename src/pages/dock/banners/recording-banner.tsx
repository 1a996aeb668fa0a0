/*
 * Shows the title and message of a recording notice as an alert, with a button that calls
 * `onClose`. The remaining props go on to `DockBanner`.
 */
import type { RecordingNotice } from '../dock-state';
import { BannerAction, type BannerPlace, BannerText, DockBanner } from './dock-banner';
import styles from './dock-banner.module.css';

interface RecordingBannerProps extends BannerPlace {
  /**
   * The message doubles as the tooltip of its own text.
   */
  notice: RecordingNotice;
  onClose: () => void;
}

/** Banner for a problem that doesn't stop the recording, such as a lost camera. */
export const RecordingBanner = ({ notice: { title, message }, onClose, ...banner }: RecordingBannerProps) => (
  <DockBanner role="alert" {...banner}>
    <BannerText>
      <span>
        {title}
        <span className={styles.detail} title={message}>
          {message}
        </span>
      </span>
    </BannerText>
    <BannerAction onClick={onClose}>Dismiss</BannerAction>
  </DockBanner>
);
