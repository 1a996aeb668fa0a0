import type { CSSProperties, PointerEvent, ReactNode } from 'react';
import styles from './bounding-box-chrome.module.css';

type BoundingBoxCorner = 'nw' | 'ne' | 'sw' | 'se';
type BoundingBoxEdge = 'n' | 's' | 'e' | 'w';

const allCorners: readonly BoundingBoxCorner[] = ['nw', 'ne', 'sw', 'se'];
const allEdges: readonly BoundingBoxEdge[] = ['n', 's', 'e', 'w'];

export interface BoundingBoxChromeProps {
  /** The selected item. */
  children?: ReactNode;
  isSelected: boolean;
  selectedOpacity?: number;
  cornerRadius?: CSSProperties['borderRadius'];
  outlineOffset?: number;
  showHandles?: boolean;
  handlesEnabled?: boolean;
  corners?: readonly BoundingBoxCorner[];
  edges?: readonly BoundingBoxEdge[];
  onCornerPointerDown?: ((corner: BoundingBoxCorner, event: PointerEvent<HTMLElement>) => void) | undefined;
  onEdgePointerDown?: ((edge: BoundingBoxEdge, event: PointerEvent<HTMLElement>) => void) | undefined;
}

/**
 * Frame and handles of a selected item. It fills its parent, which must be positioned. The canvas that contains the
 * item does the resizing, and must not start moving an item if the press is on an element with `data-overlay-handle`.
 */
export function BoundingBoxChrome({
  children,
  isSelected,
  selectedOpacity = 1,
  cornerRadius,
  outlineOffset = 0,
  showHandles = false,
  handlesEnabled = true,
  corners = allCorners,
  edges = allEdges,
  onCornerPointerDown,
  onEdgePointerDown,
}: BoundingBoxChromeProps) {
  return (
    <>
      {children}
      <div
        className={styles.frame}
        data-selected={isSelected ? '' : undefined}
        style={{ borderRadius: cornerRadius, opacity: selectedOpacity, outlineOffset }}
      />
      {showHandles && (
        <>
          {corners.map((corner) => (
            <div
              key={corner}
              className={styles.corner}
              data-overlay-handle={corner}
              data-disabled={handlesEnabled ? undefined : ''}
              onPointerDown={(event) => onCornerPointerDown?.(corner, event)}
            />
          ))}
          {/* The edges lie above the corners, which would otherwise fill the short sides of a low box. */}
          {edges.map((edge) => (
            <div
              key={edge}
              className={styles.edge}
              data-overlay-handle={edge}
              data-disabled={handlesEnabled ? undefined : ''}
              onPointerDown={(event) => onEdgePointerDown?.(edge, event)}
            />
          ))}
        </>
      )}
    </>
  );
}
