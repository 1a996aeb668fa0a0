/*
 * Lays out the controls for the wallpaper's source, its effects, the padding and the corner
 * radius. Displayed values come from `settings` and `selection`, and changes of the settings go
 * out through `write`. The open tab belongs to `selection`, so it can change without a change of
 * the wallpaper. Handlers that build on the present background read `write.latest()` instead of
 * the rendered settings, which may be older by then.
 */
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { SegmentedControl } from '#ui-kit/buttons/segmented-control.tsx';
import type { AnchorRect } from '#ui-kit/dialogs/side-modal.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { PanelColumn } from '#ui-kit/layout/stacks.tsx';
import { InputSlider } from '#ui-kit/number-fields/input-slider.tsx';
import styles from './background.module.css';
import { type BackgroundCategory, getBackgroundSourceKey, restoreBackground } from './background-sources';
import { CustomBackgroundField, type CustomBackgroundFieldProps } from './custom-background-field';
import type { BackgroundSelectionState } from './use-background-selection';
import type { DesktopWallpaper } from './use-desktop-wallpaper';
import { changeWallpaperEffect, WallpaperEffectsButton, WallpaperEffectsPanel } from './wallpaper-effects';
import { WallpaperTiles } from './wallpaper-tiles';

/**
 * `as const` keeps the values as literals. Widened to string, they would no longer fit the
 * parameter of `chooseCategory`.
 */
const CATEGORIES = [
  { value: 'mac', label: 'Mac' },
  { value: 'library', label: 'Library' },
  { value: 'custom', label: 'Custom' },
] as const;

/** Animates the height of its content, so that the controls below don't jump. */
function AnimatedHeight({ children }: { children: ReactNode }) {
  // Refers to the inner element, whose height follows its content. The outer one gets its height
  // from the state below, so observing it would just report that value back.
  const content = useRef<HTMLDivElement>(null);
  // Undefined until the observer first reports, so the wrapper starts at its natural height and
  // not at zero.
  const [height, setHeight] = useState<number>();
  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) => setHeight(entry?.contentRect.height));
    if (content.current) observer.observe(content.current);
    return () => observer.disconnect();
  }, []);
  return (
    <div className={styles.gliding} style={{ height }}>
      <div ref={content}>{children}</div>
    </div>
  );
}

interface WallpaperSectionProps extends CustomBackgroundFieldProps {
  settings: ProjectSettings;
  selection: BackgroundSelectionState;
  desktop: DesktopWallpaper;
  /**
   * Upper end of the padding slider. A larger saved padding is shown as this limit but stays saved
   * until the slider is moved: with 120 saved and a limit of 90, the slider shows 90.
   */
  largestPadding: number;
}

/** Controls for the wallpaper, its effects, the padding and the rounded corners. */
export function WallpaperSection({ selection, desktop, largestPadding, ...field }: WallpaperSectionProps) {
  // `field` holds the props left over after the section's own ones, and is also passed on whole to
  // `CustomBackgroundField`.
  const { settings, custom, write } = field;
  const { category } = selection;
  // Doubles as the open state of the effects panel: it is mounted while a rectangle is set, and
  // closing it sets null.
  const [effectsAnchor, setEffectsAnchor] = useState<AnchorRect | null>(null);

  const chooseCategory = (next: BackgroundCategory) => {
    // Without an earlier custom background there is nothing to restore. In this case, as for Mac
    // and Library, the tab changes and no settings are written here.
    if (next !== 'custom' || !custom.background) return selection.select({ category: next });
    const restored = restoreBackground(write.latest().background, custom.background);
    // The key comes from the same background that is written next, so that the highlighted source
    // and the saved settings agree.
    selection.select({ category: next, source: getBackgroundSourceKey(restored) });
    write.replaceBackground(restored);
  };

  return (
    <PanelColumn>
      <div className={styles.sources}>
        <SegmentedControl options={CATEGORIES} value={category} onChange={chooseCategory} />
        <AnimatedHeight>
          {category === 'custom' ? (
            <CustomBackgroundField {...field} />
          ) : (
            <WallpaperTiles category={category} selection={selection} desktop={desktop} write={write} />
          )}
        </AnimatedHeight>
        <WallpaperEffectsButton effects={settings.background.effects} onOpen={setEffectsAnchor} />
      </div>
      {effectsAnchor && (
        <WallpaperEffectsPanel
          effects={settings.background.effects}
          anchorRect={effectsAnchor}
          onClose={() => setEffectsAnchor(null)}
          onChange={(kind, patch) =>
            write.background({ effects: changeWallpaperEffect(write.latest().background.effects, kind, patch) })
          }
        />
      )}
      <Divider tone="soft" />
      <InputSlider
        label="Padding"
        value={Math.min(settings.video.padding, largestPadding)}
        max={largestPadding}
        onChange={(padding) => write.video({ padding })}
      />
      <InputSlider
        label="Radius"
        value={settings.video.borderRadius}
        max={100}
        onChange={(borderRadius) => write.video({ borderRadius })}
      />
    </PanelColumn>
  );
}
