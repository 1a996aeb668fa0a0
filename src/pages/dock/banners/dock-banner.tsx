import type { ComponentProps } from 'react';
import styles from './dock-banner.module.css';

export interface DockBannerProps extends ComponentProps<'section'> {
  /** Sinks away, and takes no more clicks. */
  isLeaving?: boolean;
}

/** A strip of news above the dock's bar, with one thing to do about them. */
export function DockBanner({ isLeaving = false, ...rest }: DockBannerProps) {
  return <section className={styles.banner} inert={isLeaving} {...rest} />;
}

/** What the news are. */
export const BannerText = (props: ComponentProps<'div'>) => <div className={styles.text} {...props} />;

/** Takes the news away. */
export const BannerDismissal = (props: ComponentProps<'button'>) => (
  <button type="button" className={styles.dismissal} {...props} />
);

export const BannerAction = (props: ComponentProps<'button'>) => (
  <button type="button" className={styles.action} {...props} />
);
