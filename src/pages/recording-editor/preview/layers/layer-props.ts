/*
 * Holds the props that the layers over the picture take, and a helper whose plain numbers React
 * writes as pixel lengths.
 */
import type { CSSProperties } from 'react';
import type { Rectangle } from '#contracts/base/geometry';
import type { Editor } from '../../editor/editor';
import type { StageGeometry, StageStore } from '../stage-state';

/** Props of all layers over the picture. */
export interface LayerProps {
  editor: Editor;
  stage: StageStore;
  geometry: StageGeometry;
}

export const boxStyle = ({ x, y, width, height }: Rectangle): CSSProperties => ({ left: x, top: y, width, height });
