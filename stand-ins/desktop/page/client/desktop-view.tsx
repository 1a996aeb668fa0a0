/*
 * Draws the whole desktop, scaled to fit the browser's window, and wires up input, clipboard,
 * sound and pictures for one connection. The connection's state drives the drawing, and input goes
 * back over the same connection. Everything inside the layer is placed in desktop coordinates, and
 * input is converted to them by measuring that layer. Input starts only once the layer's element
 * exists.
 */
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import type { DesktopDisplay, Rectangle } from '../../desktop-records';
import { placeOfDialog, shownWindows } from '../../shown-windows';
import { type DesktopConnection, SCREEN } from '../desktop-connection';
import { DesktopDialogView } from './desktop-dialog';
import { DesktopDock } from './desktop-dock';
import { PopupLayer } from './desktop-menu';
import { DesktopWindowView } from './desktop-window';
import { DraggedFiles } from './dragged-files';
import { HandedOut } from './handed-out';
import { MenuBar } from './menu-bar';
import { Notifications } from './notifications';
import { passKeys } from './pass-keys';
import { passPointer } from './pass-pointer';
import { playSound } from './play-sound';
import { shareClipboard } from './share-clipboard';
import { passDrops } from './upload-files';
import { WindowPictures } from './window-pictures';

/** Windows of this level and above cover the menu bar, such as the overlays that fill a display. */
const MENU_BAR_LEVEL = 24;
/**
 * Stands in when there is no display to measure, so the scale never divides by zero for that
 * reason, and when a dialog has no place of its own.
 */
const EMPTY: Rectangle = { x: 0, y: 0, width: 1600, height: 1000 };

/**
 * Returns the smallest rectangle that holds all the others. Displays of 1600 by 1000 at 0, 0 and
 * 1200 by 800 at 1600, 0 give 2800 by 1000 at 0, 0. Without the early return, Math.min of nothing
 * would give Infinity.
 */
function around(rectangles: Rectangle[]): Rectangle {
  if (rectangles.length === 0) return EMPTY;
  const x = Math.min(...rectangles.map((each) => each.x));
  const y = Math.min(...rectangles.map((each) => each.y));
  const right = Math.max(...rectangles.map((each) => each.x + each.width));
  const bottom = Math.max(...rectangles.map((each) => each.y + each.height));
  return { x, y, width: right - x, height: bottom - y };
}

const GAP = 2;

/** Clip path that shows the displays, with a dark line between neighbours. */
function outlineOf(displays: readonly DesktopDisplay[], area: Rectangle): string {
  const parts = displays.map(({ bounds }) => {
    // The clip path counts from the corner of the area, while display bounds may start at negative
    // coordinates.
    const [left, top] = [bounds.x - area.x, bounds.y - area.y];
    // Only displays away from the left edge give up the gap. A display at 1600, 0 with 1200 by 800
    // points becomes "M1602 0H2800V800H1602Z", which leaves two points dark beside its neighbour.
    const start = left === 0 ? 0 : left + GAP;
    return `M${start} ${top}H${left + bounds.width}V${top + bounds.height}H${start}Z`;
  });
  return `path("${parts.join('')}")`;
}

/** Returns the scale at which the desktop fits the browser's window, at most 1. */
function useScale({ width, height }: Rectangle): number {
  // An area of 2800 by 1000 in a window of 1400 by 900 gives the smaller of 0.5 and 0.9, so 0.5.
  const measure = () => Math.min(1, innerWidth / width, innerHeight / height);
  const [scale, setScale] = useState(measure);
  // The effect has no dependency list, so it runs after every render and measures with the current
  // size of the area. Setting the same number again causes no endless loop.
  useEffect(() => {
    const update = () => setScale(measure());
    update();
    addEventListener('resize', update);
    return () => removeEventListener('resize', update);
  });
  return scale;
}

/** Asks before the tab closes. Control+W closes the tab, although the person may mean a window of the application. */
function useQuestionBeforeLeaving(): void {
  useEffect(() => {
    // Cancelling beforeunload is what makes the browser ask.
    const ask = (event: Event) => event.preventDefault();
    addEventListener('beforeunload', ask);
    return () => removeEventListener('beforeunload', ask);
  }, []);
}

/** Sends mouse and keyboard input on an element to the desktop. The element's corner is the point 0, 0. */
function useInput(connection: DesktopConnection, layer: HTMLElement | null): void {
  useEffect(() => {
    if (!layer) return;
    // One signal removes the listeners of all three helpers when the connection or the layer
    // changes, so input is not sent twice.
    const listening = new AbortController();
    const toPoint = ({ clientX, clientY }: MouseEvent) => {
      const origin = layer.getBoundingClientRect();
      // The measured rectangle includes the scaling and offsetWidth does not, so their ratio is
      // the scale in effect. At 0.5, with the layer's left edge at 100, a click at 300 becomes the
      // point 400.
      const shown = origin.width / layer.offsetWidth;
      return { x: Math.floor((clientX - origin.left) / shown), y: Math.floor((clientY - origin.top) / shown) };
    };
    passPointer(connection, toPoint, listening.signal);
    passDrops(connection, toPoint, listening.signal);
    passKeys(connection, listening.signal);
    return () => listening.abort();
  }, [connection, layer]);
}

export function DesktopView({ connection }: { connection: DesktopConnection }) {
  // Both functions are passed without their object, so they must work without "this". React also
  // needs state to return the same object until something has changed.
  const state = useSyncExternalStore(connection.subscribe, connection.state);
  const pictures = useMemo(() => new WindowPictures(connection), [connection]);
  // The element is kept in state rather than in a ref, so that its arrival renders again and
  // reaches both useInput and the context for popups.
  const [layer, setLayer] = useState<HTMLElement | null>(null);
  const area = around(state.displays.map(({ bounds }) => bounds));
  const scale = useScale(area);

  useInput(connection, layer);
  useQuestionBeforeLeaving();
  useEffect(() => shareClipboard(connection), [connection]);
  useEffect(() => playSound(connection), [connection]);
  // Takes the ids of all windows in the state, not only the shown ones, so a minimised window's
  // picture is kept too.
  useEffect(() => pictures.keepOnly([SCREEN, ...state.windows.map(({ id }) => id)]), [pictures, state.windows]);

  const shown = shownWindows(state);
  // Called twice, for the windows below and above the menu bar. Later elements lie over earlier
  // ones, so the order in the markup matters.
  const draw = (windows: typeof shown) =>
    windows.map((window) => (
      <DesktopWindowView key={window.id} window={window} connection={connection} pictures={pictures} scale={scale} />
    ));
  // The dock and the banners appear on the first display only, and on none if the list is empty.
  const [display] = state.displays;

  // CSS scaling leaves the layout size as it was, so the stage takes the scaled size explicitly.
  // The points layer is shifted by the area's corner, which lets its children use desktop
  // coordinates directly, even negative ones.
  return (
    <PopupLayer value={layer}>
      <div className="stage" style={{ width: area.width * scale, height: area.height * scale }}>
        <div
          className="desktop"
          style={{
            width: area.width,
            height: area.height,
            scale: String(scale),
            ...(state.displays.length > 1 && { clipPath: outlineOf(state.displays, area) }),
          }}
        >
          <div ref={setLayer} className="points" style={{ left: -area.x, top: -area.y }}>
            <canvas
              ref={(canvas) => pictures.attach(SCREEN, canvas)}
              data-surface
              className="screen"
              style={{ left: area.x, top: area.y, width: area.width, height: area.height }}
            />
            {draw(shown.filter(({ level }) => level < MENU_BAR_LEVEL))}
            {display && <DesktopDock connection={connection} state={state} display={display} />}
            {state.displays.map((each) => (
              <MenuBar key={each.id} connection={connection} state={state} display={each} />
            ))}
            {draw(shown.filter(({ level }) => level >= MENU_BAR_LEVEL))}
            {display && (
              <div
                className="banners"
                style={{
                  left: display.bounds.x + display.bounds.width / 2,
                  top: display.bounds.y + display.bounds.height,
                  width: display.bounds.width / 2,
                }}
              >
                <HandedOut state={state} connection={connection} />
                <Notifications notifications={state.notifications} connection={connection} />
              </div>
            )}
            {state.dialogs.map((dialog) => (
              <DesktopDialogView
                key={dialog.id}
                dialog={dialog}
                connection={connection}
                over={placeOfDialog(dialog, state) ?? EMPTY}
              />
            ))}
          </div>
        </div>
      </div>
      {state.fileDrag && <DraggedFiles drag={state.fileDrag} />}
    </PopupLayer>
  );
}
