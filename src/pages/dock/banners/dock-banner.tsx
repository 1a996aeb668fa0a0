import type { ComponentProps } from 'react';
import styles from './dock-banner.module.css';

interface DockBannerProps extends ComponentProps<'section'> {
  /** Whether the closing animation is running. The banner then ignores clicks. */
  isLeaving?: boolean;
}

/** Props that the dock's page passes to every banner. */
export type BannerPlace = Pick<ComponentProps<'section'>, 'ref' | 'inert' | 'onPointerEnter'>;

/** A notice above the dock's bar, with one action. */
export function DockBanner({ isLeaving = false, inert = false, ...rest }: DockBannerProps) {
  return (
    <section className={styles.banner} inert={inert || isLeaving} data-leaving={isLeaving || undefined} {...rest} />
  );
}

export const BannerText = (props: ComponentProps<'div'>) => <div className={styles.text} {...props} />;

/** Small button that dismisses a banner. */
export const BannerDismissal = (props: ComponentProps<'button'>) => (
  <button type="button" className={styles.dismissal} {...props} />
);

export const BannerAction = (props: ComponentProps<'button'>) => (
  <button type="button" className={styles.action} {...props} />
);
