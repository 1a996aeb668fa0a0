/*
 * Lays out an inspector panel as a header, a divider, optional align buttons and then the fields
 * passed as children. It holds no state and hands the callbacks straight on.
 */
import type { ReactNode } from 'react';
import { CaptureAlignButtons, type CaptureAlignButtonsProps } from '#ui-kit/buttons/capture-align-buttons.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { PanelHeader } from '#ui-kit/layout/panel-header.tsx';
import { PanelColumn } from '#ui-kit/layout/stacks.tsx';

export interface LayerPanelProps {
  title: string;
  selectionCount?: number | undefined;
  /**
   * Runs when the header is closed, which is displayed as going back.
   */
  onBack: () => void;
  onDelete?: (() => void) | undefined;
  /**
   * Without this handler the align buttons aren't rendered at all.
   */
  onAlign?: CaptureAlignButtonsProps['onAlign'] | undefined;
  children: ReactNode;
}

/** Common header of the inspector panels for all kinds of layers. */
export function LayerPanel({ title, selectionCount, onBack, onDelete, onAlign, children }: LayerPanelProps) {
  return (
    <PanelColumn>
      <PanelHeader title={title} count={selectionCount} leading="back" onClose={onBack} onDelete={onDelete} />
      <Divider tone="soft" />
      {onAlign && <CaptureAlignButtons onAlign={onAlign} />}
      {children}
    </PanelColumn>
  );
}
