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
  /** Gives what can be picked, the frontmost first. It is asked at each opening of the window. */
  loadTargets: () => Promise<readonly Target[]>;
  /** The last list serves until the new one is there. Otherwise nothing can be picked meanwhile. */
  keepsList?: boolean;
  /** What is written in the middle of the highlighted target. */
  children: (target: Target) => ReactNode;
  /** What screen readers call a target. */
  nameOf: (target: Target) => string;
  instruction: string;
  /** Takes the place of the instruction until there is a list. */
  loading?: ReactNode;
  /** How long the highlight takes to come into view. */
  fadeMs: number;
  onPick: (target: Target) => void;
  onCancel: () => void;
}

/** A mouse that rests may differ by this, since the page and the system round its place differently. */
const RESTING_POINTS = 1.5;

const pointOf = ({ screenX, screenY }: MouseEvent): Point => ({ x: screenX, y: screenY });

/**
 * Fills the transparent window over one display and lets a person point at something on it: by the mouse, or by Tab and
 * Enter. Whoever shows it hides the window once something is picked.
 */
export function TargetPicker<Target extends PickerTarget>(props: TargetPickerProps<Target>) {
  const { loadTargets, keepsList = false, children, nameOf, instruction, loading, fadeMs, onPick, onCancel } = props;
  const [pointer, setPointer] = useState<Point | null>(null);
  const [focused, setFocused] = useState<Target | null>(null);
  const [opening, setOpening] = useState(0);
  const [overlay, setOverlay] = useState<GlobalRectangle | null>(null);
  const aimAt = (point: Point | null) => {
    // Enter would pick what is no longer highlighted.
    (document.activeElement as HTMLElement | null)?.blur();
    setFocused(null);
    setPointer(point);
  };
  const followMouse = (event: MouseEvent) => {
    const point = pointOf(event);
    // A window that opens under a resting mouse hears of it, too. What was chosen by keys stays.
    if (!pointer || Math.hypot(point.x - pointer.x, point.y - pointer.y) > RESTING_POINTS) aimAt(point);
  };
  const { targets, isLoading } = usePickerTargets({
    loadTargets,
    keepsList,
    onOpen() {
      aimAt(null);
      setOpening((last) => last + 1);
    },
    // Somebody may have chosen by keys already.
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
        onMouseLeave={() => aimAt(null)}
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
            {/* The one with the focus is on another display. */}
            {focused ? nameOf(focused) : (isLoading && loading) || instruction}
          </ScreenNote>
        )}
        <ScreenNote className={styles.hint}>Press ESC to cancel</ScreenNote>
      </div>
      {overlay && !isLoading && (
        // New ones at each opening: with the last ones, Tab would go on behind what was chosen then.
        <div key={opening} className={styles.choices}>
          {/* Those of every display, since only one overlay has the keyboard. */}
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
