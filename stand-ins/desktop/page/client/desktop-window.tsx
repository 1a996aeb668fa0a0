/*
 * Draws the frame of one window around a canvas, which the shared pictures object fills. Its
 * buttons and edges do not change the window themselves; they ask the desktop, and the new bounds
 * arrive through the state. Edge drags are measured in browser pixels and divided by the scale.
 */
import type { PointerEvent } from 'react';
import type { DesktopWindow, Rectangle } from '../../desktop-records';
import type { DesktopConnection } from '../desktop-connection';
import type { WindowPictures } from './window-pictures';

/**
 * A corner's name contains the letters of both its edges, so pulled can test each direction with
 * includes.
 */
const EDGES = ['n', 'e', 's', 'w', 'ne', 'se', 'sw', 'nw'] as const;
const MIN_SIZE = 80;

/** Returns the bounds after one or two edges were dragged. The opposite edges stay in place. */
function pulled(bounds: Rectangle, edge: string, dx: number, dy: number): Rectangle {
  // Dragging "w" by 50 on a window 100 wide asks for 50 and gets 80. The new x is then the old x
  // plus 20, taken from the limited width, so the right edge does not move.
  const width = Math.max(MIN_SIZE, bounds.width + (edge.includes('e') ? dx : edge.includes('w') ? -dx : 0));
  const height = Math.max(MIN_SIZE, bounds.height + (edge.includes('s') ? dy : edge.includes('n') ? -dy : 0));
  return {
    x: edge.includes('w') ? bounds.x + bounds.width - width : bounds.x,
    y: edge.includes('n') ? bounds.y + bounds.height - height : bounds.y,
    width,
    height,
  };
}

interface DesktopWindowProps {
  window: DesktopWindow;
  connection: DesktopConnection;
  pictures: WindowPictures;
  /** Number of browser pixels for each point of the desktop. */
  scale: number;
}

function Edges({ window: { id, bounds }, connection, scale }: DesktopWindowProps) {
  // The bounds are those of the moment the button went down, and each move is measured from that
  // point. Using the newest bounds instead would add the same distance again with every move.
  const pull = (edge: string) => (down: PointerEvent<HTMLSpanElement>) => {
    const handle = down.currentTarget;
    // Capturing keeps the moves coming to this handle after the pointer has left the narrow edge.
    handle.setPointerCapture(down.pointerId);
    handle.onpointermove = (move) => {
      const [dx, dy] = [move.clientX - down.clientX, move.clientY - down.clientY];
      const next = pulled(bounds, edge, Math.round(dx / scale), Math.round(dy / scale));
      void connection.call('setWindowBounds', id, next);
    };
    // Capture is lost on release as well as when the browser cancels the pointer, so this one
    // handler ends the drag in both cases.
    handle.onlostpointercapture = () => {
      handle.onpointermove = null;
    };
  };
  return EDGES.map((edge) => <span key={edge} className={`edge edge-${edge}`} onPointerDown={pull(edge)} />);
}

export function DesktopWindowView(props: DesktopWindowProps) {
  const { window, connection, pictures } = props;
  const { id, bounds, buttonsAt } = window;
  // The attribute data-surface is added only when the window takes the mouse, since React would
  // write false as text and the attribute would still be present. The button position counts from
  // the window's corner.
  return (
    <div
      className={`window${window.isFocused ? ' focused' : ''}${window.hasShadow ? ' shadowed' : ''}`}
      style={{ left: bounds.x, top: bounds.y, width: bounds.width, height: bounds.height, opacity: window.opacity }}
    >
      <canvas
        ref={(canvas) => pictures.attach(id, canvas)}
        {...(window.takesMouse && { 'data-surface': true })}
        style={{ cursor: window.cursor, background: window.color }}
      />
      {buttonsAt && (
        <div className="window-buttons" style={{ left: buttonsAt.x, top: buttonsAt.y }}>
          <button type="button" aria-label="Close" onClick={() => void connection.call('closeWindow', id)} />
          <button type="button" aria-label="Minimise" onClick={() => void connection.call('minimizeWindow', id)} />
          <button type="button" aria-label="Zoom" onClick={() => void connection.call('zoomWindow', id)} />
        </div>
      )}
      {window.isResizable && <Edges {...props} />}
    </div>
  );
}
