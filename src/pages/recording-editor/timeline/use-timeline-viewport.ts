/*
 * Holds the zoom and scroll position of the timeline and turns them into a content width and an
 * offset. Keys, wheel, playhead and focus all change one view state. Each of them passes it
 * through `inRange` first, because the stored view may exceed the present limits. The window and
 * wheel listeners stay attached across renders and reach current values through effect events.
 */
import { type FocusEvent, type RefObject, useEffect, useEffectEvent, useLayoutEffect, useState } from 'react';
import { clamp } from '#render-model/base/numbers';
import { isForPopup } from '#ui-kit/dialogs/is-for-popup.ts';
import { isEditableElement } from '#ui-kit/is-editable-element.ts';
import { getTimeMaps } from '../document/derived';
import type { Editor } from '../editor/editor';
import { useDocument, usePlayback } from '../editor/use-editor-state';
import {
  follow,
  getTimelineMaxZoom,
  getZoomCenter,
  placeContent,
  scrollTo,
  UNZOOMED,
  zoomTo,
} from './geometry/timeline-viewport';
import { getRulerTime } from './playhead/use-playhead-times';

const KEY_ZOOM_STEPS: Record<string, number> = { '+': 0.25, '=': 0.25, '-': -0.25 };
const ZOOM_PER_WHEEL_PIXEL = -0.0015;
/**
 * Longest step of a pinch. A pinch arrives as a wheel event with Control, but in smaller steps than those of a mouse.
 */
const LONGEST_PINCH_STEP_PX = 50;
const PINCH_PX = 100;
const INDICATOR_MS = 1200;

function useWidth(element: RefObject<HTMLElement | null>): number {
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    const measure = () => {
      const measured = element.current?.getBoundingClientRect().width ?? 0;
      // Returning the known width for a change of up to half a pixel keeps tiny layout differences
      // from causing a render.
      setWidth((known) => (Math.abs(measured - known) > 0.5 ? measured : known));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element.current!);
    return () => observer.disconnect();
  }, [element]);
  return width;
}

/** Zooms by keys, wheel and pinch, scrolls by wheel, and follows the playhead during playback. */
export function useTimelineViewport(editor: Editor, root: RefObject<HTMLElement | null>) {
  const effectiveDuration = useDocument(editor, (document) => getTimeMaps(document).effectiveDuration);
  const isPlaying = usePlayback(editor, (snapshot) => snapshot.isPlaying);
  const width = useWidth(root);
  const [wanted, setView] = useState(UNZOOMED);
  const [zoomedAtMs, setZoomedAtMs] = useState<number | null>(null);

  // Limits the chosen zoom and position, which a shorter project or a narrower window may have made invalid.
  const maxZoom = getTimelineMaxZoom(effectiveDuration);
  const zoom = Math.min(wanted.zoom, maxZoom);
  const inRange = (view = wanted) =>
    scrollTo(view.zoom > maxZoom ? { ...view, zoom: maxZoom } : view, width, view.scrollPx);
  // Reads the store when called, so moves of the playhead needn't render the hook. An empty
  // project gives 0 instead of a division by zero.
  const getPlayheadFraction = () =>
    effectiveDuration > 0 ? getRulerTime(editor.getTimeMaps(), editor.store.getSnapshot()) / effectiveDuration : 0;

  /** Zooms around the playhead, or around `placePx` on the screen if the playhead isn't visible. */
  const changeZoom = (change: (zoom: number) => number, placePx: number) => {
    const getNext = (from: number) => clamp(change(from), 1, maxZoom);
    // At a limit nothing happens, and the zoom indicator stays off. From zoom 1, a step of -0.25
    // gives 0.75, which is clamped back to 1.
    if (width === 0 || getNext(zoom) === zoom) return;
    // Starts from the last state rather than the rendered one, so that several events before a
    // render add up.
    setView((last) => {
      const view = inRange(last);
      const center = getZoomCenter(view, width, getPlayheadFraction(), placePx);
      return zoomTo(view, width, getNext(view.zoom), center);
    });
    setZoomedAtMs(performance.now());
  };

  const scrollBy = (px: number) => setView((view) => scrollTo(inRange(view), width, inRange(view).scrollPx + px));

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const step = KEY_ZOOM_STEPS[event.key];
    if (!step || isEditableElement(event.target) || isForPopup(event.target)) return;
    event.preventDefault();
    changeZoom((from) => from + step, width / 2);
  });

  const onWheel = useEffectEvent((event: WheelEvent) => {
    event.preventDefault();
    const { deltaX, deltaY, ctrlKey, clientX } = event;
    if (event.metaKey || ctrlKey) {
      // A pinch multiplies the zoom, and a wheel adds to it. A pinch step of -10 multiplies by
      // exp(0.1), about 1.105, while a wheel step of -100 adds 0.15.
      const isPinch = ctrlKey && Math.abs(deltaY) < LONGEST_PINCH_STEP_PX;
      const change = (from: number) =>
        isPinch ? from * Math.exp(-deltaY / PINCH_PX) : from + ZOOM_PER_WHEEL_PIXEL * deltaY;
      return changeZoom(change, clientX - root.current!.getBoundingClientRect().left);
    }
    // Takes the stronger axis, so an ordinary vertical wheel moves the timeline sideways.
    scrollBy(Math.abs(deltaX) > Math.abs(deltaY) ? deltaX : deltaY);
  });

  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    window.addEventListener('keydown', (event) => onKeyDown(event), { signal });
    // `passive: false` is needed, or else `preventDefault` would have no effect and the browser
    // would scroll or zoom the page.
    root.current!.addEventListener('wheel', (event) => onWheel(event), { signal, passive: false });
    return () => listening.abort();
  }, [root]);

  const followPlayhead = useEffectEvent(() => setView(follow(inRange(), width, getPlayheadFraction())));
  useEffect(() => {
    if (!isPlaying) return;
    // Follows once right away, since the store may not report a change immediately. The returned
    // unsubscribe function ends the following.
    followPlayhead();
    return editor.store.subscribe(() => followPlayhead());
  }, [editor, isPlaying]);

  // Each zoom sets a new time and so restarts the timer. The indicator disappears 1200 ms after
  // the last zoom.
  useEffect(() => {
    if (zoomedAtMs === null) return;
    const timer = setTimeout(() => setZoomedAtMs(null), INDICATOR_MS);
    return () => clearTimeout(timer);
  }, [zoomedAtMs]);

  const { contentWidth, offsetPx } = placeContent(inRange(), width);

  /** Scrolls to the element that has got the keyboard focus. The browser doesn't do so in a clipped viewport. */
  const showFocused = ({ target }: FocusEvent<HTMLElement>) => {
    const { left, right } = target.getBoundingClientRect();
    const visible = root.current!.getBoundingClientRect();
    // An element that is even partly visible doesn't move the view.
    if (right > visible.left && left < visible.right) return;
    // Converts a place on the screen to a fraction of the content. With `left` 900, `visible.left`
    // 100, an offset of -200 and a content width of 2000, it is 1000 / 2000 = 0.5.
    setView(follow(inRange(), width, (left - visible.left - offsetPx) / contentWidth));
  };

  return { zoom, contentWidth, offsetPx, scrollBy, showFocused, wasJustZoomed: zoomedAtMs !== null };
}
