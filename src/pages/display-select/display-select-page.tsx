import './display-select-page.css';
import { useEffect, useState } from 'react';
import type { DisplayInfo } from '#contracts/screen-sources';
import { getPageBridge } from '#page-services/page-bridge';
import { showPage } from '#ui-kit/show-page';

/** The display that lies under this window. */
async function findOwnDisplay(): Promise<DisplayInfo | undefined> {
  const bridge = getPageBridge();
  const [displays, bounds] = await Promise.all([bridge.getDisplays(), bridge.getOverlayBounds()]);
  return displays.find(({ x, y }) => x === bounds?.x && y === bounds.y);
}

function DisplaySelectPage() {
  const [display, setDisplay] = useState<DisplayInfo>();

  useEffect(() => {
    const bridge = getPageBridge();
    const load = () => void findOwnDisplay().then(setDisplay);
    const handleKey = ({ key }: KeyboardEvent) => key === 'Escape' && bridge.cancelDisplaySelection();
    load();
    addEventListener('keydown', handleKey);
    const unsubscribe = bridge.onOverlayBounds(load);
    return () => {
      removeEventListener('keydown', handleKey);
      unsubscribe();
    };
  }, []);

  return (
    <button
      type="button"
      className="display"
      onClick={() => display && getPageBridge().sendDisplaySelection({ displayId: display.id })}
    >
      <strong>{display?.label}</strong>
      {display && `${display.width * display.scaleFactor} × ${display.height * display.scaleFactor}`}
    </button>
  );
}

showPage(<DisplaySelectPage />);
