/*
 * Shows the icons together in two sizes, to compare their weight and shape, and the selection
 * frame in two styles. Both icon pictures draw from one list, so they have the same icons in the
 * same order.
 */
import { Bookmark, Crop, Settings2, Sparkles, Trash2 } from 'lucide-react';
import type { ComponentType } from 'react';
import * as copyIcons from '../icons/copy-icons';
import * as editorIcons from '../icons/editor-icons';
import * as layerIcons from '../icons/layer-icons';
import { LumarekLogo } from '../icons/lumarek-logo';
import { BoundingBoxChrome } from '../layout/bounding-box-chrome';
import styles from './gallery.module.css';
import type { Pictures } from './picture';

/**
 * Takes whatever the three icon modules export, so a new icon appears here without a change. In
 * return, each export of those modules has to be a component that accepts `size`.
 */
const icons: ComponentType<{ size?: number }>[] = [
  ...[Bookmark, Crop, Settings2, Sparkles, Trash2],
  ...Object.values(editorIcons),
  ...Object.values(copyIcons),
  ...Object.values(layerIcons),
  LumarekLogo,
];

export default {
  icons: {
    width: 440,
    height: 260,
    show: () => (
      <div className={styles.icons}>
        {icons.map((Icon, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
          <Icon key={index} size={22} />
        ))}
      </div>
    ),
  },
  'icons-large': {
    width: 1100,
    height: 640,
    show: () => (
      <div className={styles.icons}>
        {icons.map((Icon, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
          <Icon key={index} size={88} />
        ))}
      </div>
    ),
  },
  selection: {
    width: 440,
    height: 200,
    // The boxes are positioned and have a fixed size, which gives the frame an area to surround
    // even without children, as in the second one.
    show: () => (
      <div className={styles.icons}>
        <div style={{ position: 'relative', width: 160, height: 100 }}>
          <BoundingBoxChrome isSelected showHandles>
            <div style={{ height: '100%', background: '#335577' }} />
          </BoundingBoxChrome>
        </div>
        <div style={{ position: 'relative', width: 160, height: 100 }}>
          <BoundingBoxChrome isSelected selectedOpacity={0.5} cornerRadius={16} outlineOffset={3} />
        </div>
      </div>
    ),
  },
} satisfies Pictures;
