import { type MouseEvent, type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import type { GlobalRectangle, Point } from '#contracts/base/geometry';
import { followEvents } from '#page-services/follow-events';
import { offeredBridge } from '#page-services/page-bridge';
import { ScreenNote } from '#ui-kit/layout/screen-note.tsx';
import { contains, overlap, placeInOverlay } from './picker-geometry';
import styles from './target-picker.module.css';
import { usePickerTargets } from './use-picker-targets';

interface PickerTarget extends GlobalRectangle {
  id: number;
}

interface TargetPickerProps<Target extends PickerTarget> {
  /** Loads the available targets, such as windows, frontmost first. Called each time the picker is shown. */
  loadTargets: () => Promise<readonly Target[]>;
  /** Whether the previous list of targets can be used while a new one is loading. */
  keepsPreviousTargets?: boolean;
  /** Content in the middle of the highlighted target. */
  children: (target: Target) => ReactNode;
  /** Returns the accessible name of a target. */
  nameOf: (target: Target) => string;
  instruction: string;
  /** Replaces the instruction while the targets are loading. */
  loading?: ReactNode;
  /** Duration of the highlight's fade-in in milliseconds. */
  fadeMs: number;
  onPick: (target: Target) => void;
  onCancel: () => void;
}

/** Maximum distance between two positions of a resting mouse. The page and the system round them differently. */
const RESTING_POINTS = 1.5;

const pointOf = ({ screenX, screenY }: MouseEvent): Point => ({ x: screenX, y: screenY });

/**
 * Lets the user pick a target on the screen, with the mouse or with Tab and Enter. Fills a transparent window over one
 * display, which the caller must hide.
 */
export function TargetPicker<Target extends PickerTarget>(props: TargetPickerProps<Target>) {
  const {
    loadTargets,
    keepsPreviousTargets = false,
    children,
    nameOf,
    instruction,
    loading,
    fadeMs,
    onPick,
    onCancel,
  } = props;
  const [pointer, setPointer] = useState<Point | null>(null);
  const [focused, setFocused] = useState<Target | null>(null);
  const [opening, setOpening] = useState(0);
  const [overlay, setOverlay] = useState<GlobalRectangle | null>(null);
  const highlightAt = (point: Point | null) => {
    // Removes the focus from the previous target, so that Enter can't pick it any more.
    (document.activeElement as HTMLElement | null)?.blur();
    setFocused(null);
    setPointer(point);
  };
  const followMouse = (event: MouseEvent) => {
    const point = pointOf(event);
    // Ignores the move event that a window receives when it opens under a resting mouse. It must not replace a target
    // chosen with the keyboard.
    if (!pointer || Math.hypot(point.x - pointer.x, point.y - pointer.y) > RESTING_POINTS) highlightAt(point);
  };
  const { targets, isLoading } = usePickerTargets({
    loadTargets,
    keepsPreviousTargets,
    onOpen() {
      highlightAt(null);
      setOpening((last) => last + 1);
    },
    // Only stores the pointer's position, since the user may already have focused a target with the keyboard.
    onCursorKnown: setPointer,
  });

  useEffect(() => followEvents(offeredBridge().getOverlayBounds, offeredBridge().onOverlayBounds, setOverlay), []);
  const cancel = useEffectEvent(onCancel);
  useEffect(() => {
    const handleKey = ({ key }: KeyboardEvent) => key === 'Escape' && cancel();
    addEventListener('keydown', handleKey);
    return () => removeEventListener('keydown', handleKey);
  }, []);

  const findAt = (point: Point) => (isLoading ? undefined : targets.find((target) => contains(target, point)));
  const isHere = pointer && overlay && contains(overlay, pointer);
  const target = focused ?? (isHere ? findAt(pointer) : undefined);

  const pick = (event: MouseEvent) => {
    const picked = findAt(pointOf(event));
    if (picked) onPick(picked);
  };

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the buttons below it do the same by the keyboard */}
      <div
        role="presentation"
        className={styles.layer}
        data-loading={isLoading ? '' : undefined}
        onMouseMove={followMouse}
        onMouseLeave={() => highlightAt(null)}
        onClick={pick}
      >
        {target && overlay && overlap(target, overlay) ? (
          <div className={styles.target} style={placeInOverlay(target, overlay)}>
            <div key={target.id} className={styles.highlight} style={{ animationDuration: `${fadeMs}ms` }}>
              <ScreenNote className={styles.label}>{children(target)}</ScreenNote>
            </div>
          </div>
        ) : (
          <ScreenNote className={styles.instruction}>
            {/* Names the focused target if it is on another display. */}
            {focused ? nameOf(focused) : (isLoading && loading) || instruction}
          </ScreenNote>
        )}
        <ScreenNote className={styles.hint}>Press ESC to cancel</ScreenNote>
      </div>
      {overlay && !isLoading && (
        // Creates new elements each time the window is shown, so that Tab starts with the first target again.
        <div key={opening} className={styles.choices}>
          {/* Includes the targets of all displays, since only one overlay can have the keyboard focus. */}
          {targets.map((each) => (
            <button
              key={each.id}
              type="button"
              aria-label={nameOf(each)}
              onFocus={() => setFocused(each)}
              onBlur={() => setFocused(null)}
              onClick={() => onPick(each)}
            />
          ))}
        </div>
      )}
    </>
  );
}
