import './window-select-page.css';
import { type PointerEvent, useEffect, useState } from 'react';
import type { GlobalRectangle, Point } from '#contracts/geometry';
import type { WindowInfo } from '#contracts/screen-sources';
import { getPageBridge } from '#page-services/page-bridge';
import { showPage } from '#ui-kit/show-page';

const isInside = ({ x, y, width, height }: GlobalRectangle, point: Point) =>
  point.x >= x && point.x <= x + width && point.y >= y && point.y <= y + height;

async function pickWindow(windowId: number): Promise<void> {
  const bridge = getPageBridge();
  bridge.sendWindowSelection({ windowId, sourceId: await bridge.findWindowSourceId(windowId) });
}

function WindowSelectPage() {
  const [windows, setWindows] = useState<WindowInfo[]>([]);
  const [icons, setIcons] = useState<Record<number, string>>({});
  const [bounds, setBounds] = useState<GlobalRectangle | null>(null);
  const [pointer, setPointer] = useState<Point | null>(null);

  useEffect(() => {
    const bridge = getPageBridge();
    const load = () => {
      bridge.getOverlayBounds().then(setBounds);
      bridge.getCursorPoint().then(setPointer);
      bridge.getWindowBounds().then(setWindows);
      bridge.getWindowIcons().then(setIcons);
    };
    const handleKey = ({ key }: KeyboardEvent) => key === 'Escape' && bridge.cancelWindowSelection();
    load();
    addEventListener('keydown', handleKey);
    const unsubscribe = bridge.onOverlayBounds(load);
    return () => {
      removeEventListener('keydown', handleKey);
      unsubscribe();
    };
  }, []);

  const scale = bounds ? innerWidth / bounds.width : 1;
  const isHere = pointer && bounds && isInside(bounds, pointer);
  const target = isHere && windows.find((window) => isInside(window, pointer));
  const follow = ({ clientX, clientY }: PointerEvent) =>
    bounds && setPointer({ x: bounds.x + clientX / scale, y: bounds.y + clientY / scale });

  return (
    <div
      className="picker"
      onPointerMove={follow}
      onPointerLeave={() => setPointer(null)}
      onPointerDown={() => target && void pickWindow(target.id)}
    >
      {target ? (
        <div
          className="window"
          style={{
            left: (target.x - bounds.x) * scale,
            top: (target.y - bounds.y) * scale,
            width: target.width * scale,
            height: target.height * scale,
          }}
        >
          {icons[target.id] && <img src={icons[target.id]} alt="" />}
          {target.owner}
        </div>
      ) : (
        'Click on a window to record it'
      )}
    </div>
  );
}

showPage(<WindowSelectPage />);
