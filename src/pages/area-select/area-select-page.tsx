import './area-select-page.css';
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import type { AreaOverlayMessage } from '#contracts/area-selection';
import type { GlobalRectangle, PageRectangle, Point } from '#contracts/geometry';
import { afterTwoFrames } from '#page-services/animation-frames';
import { getPageBridge } from '#page-services/page-bridge';
import { showPage } from '#ui-kit/show-page';

const MINIMUM_LENGTH = 50;

const isLargeEnough = ({ width, height }: PageRectangle) => width >= MINIMUM_LENGTH && height >= MINIMUM_LENGTH;

/** Pages are zoomed: the window's bounds say how many points they cover. */
function scaleRectangle({ x, y, width, height }: PageRectangle, bounds: GlobalRectangle, toPage: boolean) {
  const scaleX = toPage ? innerWidth / bounds.width : bounds.width / innerWidth;
  const scaleY = toPage ? innerHeight / bounds.height : bounds.height / innerHeight;
  return { x: x * scaleX, y: y * scaleY, width: width * scaleX, height: height * scaleY };
}

function AreaSelectPage() {
  const [area, setArea] = useState<PageRectangle | null>(null);
  const [isLocked, setLocked] = useState(false);
  const anchor = useRef<Point | null>(null);
  const bounds = useRef<GlobalRectangle>({ x: 0, y: 0, width: screen.width, height: screen.height });

  useEffect(() => {
    const bridge = getPageBridge();
    const handleMessage = (message: AreaOverlayMessage) => {
      setLocked(message.type === 'lock');
      if (message.type === 'reset') {
        setArea(null);
        afterTwoFrames(() => bridge.areaResetApplied(message.token));
      }
      if (message.type !== 'preset') return;
      const { rect, presetIndex, token } = message;
      setArea(presetIndex < 0 ? scaleRectangle(rect as PageRectangle, bounds.current, true) : (rect as PageRectangle));
      if (presetIndex >= 0) bridge.sendAreaSelection(scaleRectangle(rect as PageRectangle, bounds.current, false));
      if (token !== undefined) afterTwoFrames(() => bridge.areaPresetApplied(token));
    };
    const handleKey = ({ key }: KeyboardEvent) => {
      if (key === 'Escape') bridge.cancelAreaSelection();
      if (key === 'Enter') bridge.confirmAreaSelection();
    };
    const subscriptions = [
      bridge.onOverlayBounds((next) => {
        bounds.current = next;
      }),
      bridge.onAreaMessage(handleMessage),
    ];
    addEventListener('keydown', handleKey);
    bridge.areaOverlayReady();
    return () => {
      removeEventListener('keydown', handleKey);
      for (const unsubscribe of subscriptions) unsubscribe();
    };
  }, []);

  const begin = ({ clientX: x, clientY: y }: PointerEvent) => {
    anchor.current = { x, y };
    setArea(null);
    getPageBridge().sendAreaDrawingActive(true);
  };
  const draw = ({ clientX, clientY }: PointerEvent) => {
    const from = anchor.current;
    if (!from) return;
    const next = {
      x: Math.min(from.x, clientX),
      y: Math.min(from.y, clientY),
      width: Math.abs(clientX - from.x),
      height: Math.abs(clientY - from.y),
    };
    setArea(next);
    if (isLargeEnough(next)) getPageBridge().sendAreaSelectionPreview(scaleRectangle(next, bounds.current, false));
  };
  const finish = () => {
    if (!anchor.current) return;
    anchor.current = null;
    getPageBridge().sendAreaDrawingActive(false);
    if (area && isLargeEnough(area)) getPageBridge().sendAreaSelection(scaleRectangle(area, bounds.current, false));
  };

  const shown = area && isLargeEnough(area) ? area : null;
  return (
    <div
      className={isLocked ? 'overlay locked' : 'overlay'}
      onPointerDown={begin}
      onPointerMove={draw}
      onPointerUp={finish}
    >
      {shown ? (
        <div className="area" style={{ left: shown.x, top: shown.y, width: shown.width, height: shown.height }} />
      ) : (
        <p className="prompt">Draw a rectangle to select the capture area</p>
      )}
    </div>
  );
}

showPage(<AreaSelectPage />);
