/*
 * Builds a backdrop for pictures of overlays. One sample screen is drawn and encoded once, and all
 * windows show it through the same object URL, each cropped to its own size.
 */
import type { CSSProperties, ReactNode } from 'react';
import type { Rectangle } from '#contracts/base/geometry';
import { drawSampleScreen } from '#render-model/gallery/sample-screen';

/**
 * Fixed to the whole viewport, so that the absolute positions of the windows inside it count from
 * the page's corner.
 */
const desk: CSSProperties = {
  position: 'fixed',
  inset: 0,
  overflow: 'hidden',
  background: 'linear-gradient(135deg, #24406b, #7a4a7c 60%, #c98a6b)',
};

/** Shows an overlay on a simulated desktop with windows of other applications. Positions are in page pixels. */
export async function onDesk(overlay: ReactNode, windows: Rectangle[] = []): Promise<ReactNode> {
  const picture = await (await drawSampleScreen()).convertToBlob();
  const address = URL.createObjectURL(picture);
  // The key is the window's position, so two windows must not share a top left corner.
  return (
    <>
      <div style={desk}>
        {windows.map(({ x, y, width, height }) => (
          <img
            key={`${x} ${y}`}
            src={address}
            alt=""
            style={{
              position: 'absolute',
              left: x,
              top: y,
              width,
              height,
              objectFit: 'cover',
              objectPosition: 'left top',
              borderRadius: 10,
              boxShadow: '0 20px 60px #00000066',
            }}
          />
        ))}
      </div>
      {overlay}
    </>
  );
}
