import type { FrameAspectRatio, ProjectSettings } from '#contracts/project/project-settings';
import styles from './layout-settings.module.css';

interface LayoutSettingsProps {
  settings: ProjectSettings;
  onSettingsChange: (patch: Partial<ProjectSettings>) => void;
  fitSubtitle?: string;
}

interface AspectPreset {
  id: FrameAspectRatio;
  label: string;
  subtitle?: string;
  thumbnail: { width: number; height: number; borderRadius?: number };
}

const ASPECT_PRESETS: readonly AspectPreset[] = [
  { id: 'fit', label: 'Fit', thumbnail: { width: 16, height: 16, borderRadius: 16 } },
  { id: '16:9', label: '16:9', subtitle: 'Desktop • Windows', thumbnail: { width: 23, height: 13 } },
  { id: '16:10', label: '16:10', subtitle: 'Desktop • Apple MacBook', thumbnail: { width: 23, height: 15 } },
  { id: '9:16', label: '9:16', subtitle: 'Phone • TikTok • Reels', thumbnail: { width: 13, height: 23 } },
  { id: '1:1', label: '1:1', subtitle: 'Instagram • Twitter', thumbnail: { width: 18, height: 18 } },
  { id: '4:5', label: '4:5', subtitle: 'Facebook • LinkedIn', thumbnail: { width: 18, height: 23 } },
];

/** Selects the aspect ratio of the canvas. */
export function LayoutSettings({
  settings: { video },
  onSettingsChange,
  fitSubtitle = 'Matches Recorded Video',
}: LayoutSettingsProps) {
  return (
    <div className={styles.list}>
      {ASPECT_PRESETS.map(({ id, label, subtitle = fitSubtitle, thumbnail }) => (
        <button
          key={id}
          type="button"
          className={styles.row}
          aria-pressed={id === video.aspectRatio}
          onClick={() => onSettingsChange({ video: { ...video, aspectRatio: id } })}
        >
          <span className={styles.square}>
            <span className={styles.shape} style={thumbnail} />
          </span>
          <span className={styles.texts}>
            <span className={styles.label}>{label}</span>
            <span className={styles.subtitle}>{subtitle}</span>
          </span>
        </button>
      ))}
    </div>
  );
}
