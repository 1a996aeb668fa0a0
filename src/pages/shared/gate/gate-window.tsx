/*
 * Renders its children on a transparent page and keeps the surrounding window in step with them
 * through two callbacks from the caller. One effect makes the window ignore the mouse wherever the
 * pointer isn't on the panel; the other reports the panel's size whenever it may have changed.
 * Both measure the same wrapper element, and each returns a function that removes its listeners.
 * Without a callback, the matching behaviour is simply left out.
 */
import '#ui-kit/transparent-page.css';
import { type ReactNode, useEffect, useRef } from 'react';
import type { IgnoreMouseEventsOptions } from '#contracts/capture/permissions';
import styles from './gate-window.module.css';
import { isInsideRoundedPanel, PANEL_RADIUS } from './rounded-panel';

const USUAL_SIZE = { width: 500, height: 630 };

type SetIgnoreMouseEvents = (ignore: boolean, options?: IgnoreMouseEventsOptions) => Promise<void>;
type FitWindowToPanel = (width: number, height: number) => Promise<void>;

function letClicksPassBeside(panel: HTMLElement, setIgnoreMouseEvents: SetIgnoreMouseEvents): () => void {
  let isIgnored = false;
  const ignore = (next: boolean) => {
    // Calls out only when the pointer crosses the panel's edge, not on each move. `forward` keeps
    // mouse moves coming while the window ignores the mouse; without it, the page wouldn't notice
    // the pointer returning to the panel.
    if (next !== isIgnored) setIgnoreMouseEvents(next, { forward: true }).catch(() => {});
    isIgnored = next;
  };
  const follow = ({ clientX: x, clientY: y }: MouseEvent) =>
    ignore(!isInsideRoundedPanel({ x, y }, panel.getBoundingClientRect()));
  ignore(true);
  addEventListener('mousemove', follow);
  return () => {
    removeEventListener('mousemove', follow);
    setIgnoreMouseEvents(false).catch(() => {});
  };
}

function keepWindowFitted(panel: HTMLElement, fitWindowToPanel: FitWindowToPanel): () => void {
  const sendSize = () => {
    const { width, height } = panel.getBoundingClientRect();
    // A side that rounds to 0, as before the first layout, is replaced by the usual one: 0 × 412.4
    // is sent as 500 × 412.
    fitWindowToPanel(Math.round(width) || USUAL_SIZE.width, Math.round(height) || USUAL_SIZE.height).catch(() => {});
  };
  const sizes = new ResizeObserver(sendSize);
  sendSize();
  const frame = requestAnimationFrame(sendSize);
  sizes.observe(panel);
  addEventListener('resize', sendSize);
  return () => {
    cancelAnimationFrame(frame);
    sizes.disconnect();
    removeEventListener('resize', sendSize);
  };
}

interface GateWindowProps {
  setIgnoreMouseEvents: SetIgnoreMouseEvents | undefined;
  fitWindowToPanel: FitWindowToPanel | undefined;
  children: ReactNode;
}

/**
 * Page of a frameless window with a rounded panel. The window has the panel's size and lets clicks beside it through.
 */
export function GateWindow({ setIgnoreMouseEvents, fitWindowToPanel, children }: GateWindowProps) {
  const panel = useRef<HTMLDivElement>(null);
  // A callback with a new identity on each render would tear down and restart the tracking each
  // time, so callers should pass a stable function.
  useEffect(
    () => setIgnoreMouseEvents && letClicksPassBeside(panel.current!, setIgnoreMouseEvents),
    [setIgnoreMouseEvents],
  );
  useEffect(() => fitWindowToPanel && keepWindowFitted(panel.current!, fitWindowToPanel), [fitWindowToPanel]);
  return (
    <div className={styles.layer}>
      <div ref={panel}>{children}</div>
    </div>
  );
}

interface GateFrameProps {
  height: number;
  hasCloseButton?: boolean;
  children: ReactNode;
}

/** The rounded panel of the sign-in and onboarding windows, with centred content. */
export function GateFrame({ height, hasCloseButton = true, children }: GateFrameProps) {
  return (
    <section className={styles.frame} style={{ width: USUAL_SIZE.width, height, borderRadius: PANEL_RADIUS }}>
      {children}
      {hasCloseButton && (
        <button type="button" className={styles.close} aria-label="Close" onClick={() => window.close()} />
      )}
    </section>
  );
}
