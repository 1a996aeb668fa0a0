/*
 * Shows all dock icons side by side, once at the sizes used in the dock and once enlarged to 96
 * pixels.
 */
import type { ComponentType } from 'react';
import styles from '#ui-kit/gallery/gallery.module.css';
import type { Pictures } from '#ui-kit/gallery/picture.ts';
import * as dockIcons from './dock-icons';

/**
 * Takes every runtime export of the module as an icon, so a helper exported there would be
 * rendered too.
 */
const icons = Object.entries<ComponentType<{ size?: number }>>(dockIcons);
/** Sizes at which the dock shows the icons. */
const shownSizes: Record<string, number> = {
  BinIcon: 18,
  CameraIcon: 20,
  CloseIcon: 32,
  DropdownArrowIcon: 8,
  ExpandedDotsIcon: 22,
  MoreDotsIcon: 22,
  NoCameraIcon: 20,
  NoMicrophoneIcon: 20,
};

const showAll = (sizeOf: (name: string) => number | undefined) => () => (
  <div className={styles.icons} style={{ alignItems: 'center' }}>
    {icons.map(([name, Icon]) => {
      const size = sizeOf(name);
      // An icon that isn't in `shownSizes` gets no `size` and falls back to its own default.
      return <Icon key={name} {...(size !== undefined && { size })} />;
    })}
  </div>
);

export default {
  'in-use': { width: 480, height: 150, show: showAll((name) => shownSizes[name]) },
  large: { width: 900, height: 560, show: showAll(() => 96) },
} satisfies Pictures;
