/*
 * Defines icons as lucide components from their own shapes, so they take the same props as the
 * library's icons. `sized` wraps each one to give it a default size.
 */
import { createLucideIcon, type LucideIconNode, type LucideProps } from 'lucide-react';

/**
 * Without this default, an icon would get lucide's own size of 24. A `size` from the caller still
 * wins.
 */
const sized = (Icon: ReturnType<typeof createLucideIcon>, defaultSize: number) =>
  function SizedIcon({ size = defaultSize, ...rest }: LucideProps) {
    return <Icon size={size} {...rest} />;
  };

/**
 * Shared by both text icons, so their outlines stay equal. The `key` serves React, which renders
 * the shapes as a list.
 */
const page: LucideIconNode = ['rect', { x: 4, y: 4, width: 16, height: 16, rx: 4.5, key: 'page' }];

/** Two overlapping squares. */
export const CaptureCopyIcon = sized(
  createLucideIcon('CaptureCopy', [
    ['rect', { x: 8.5, y: 8.5, width: 12, height: 12, rx: 3.5, key: 'front' }],
    ['path', { d: 'M5.6 15.2A2.9 2.9 0 0 1 3.5 12.4V7A3.5 3.5 0 0 1 7 3.5h5.4a2.9 2.9 0 0 1 2.8 2.1', key: 'back' }],
  ]),
  20,
);

/** A page of text. */
export const CaptureCopyAllTextIcon = sized(
  createLucideIcon('CaptureCopyAllText', [page, ['path', { d: 'M8 9h8M8 12h8M8 15h5', key: 'text' }]]),
  20,
);

/** A page of text with a selection. */
export const CaptureCopySelectedTextIcon = sized(
  createLucideIcon('CaptureCopySelectedText', [
    page,
    ['path', { d: 'M8 9h8', key: 'selected' }],
    ['path', { d: 'M8 12h8M8 15h5', opacity: 0.4, key: 'rest' }],
  ]),
  20,
);

export const CaptureCopySuccessIcon = sized(
  createLucideIcon('CaptureCopySuccess', [
    ['circle', { cx: 12, cy: 12, r: 9, key: 'circle' }],
    ['path', { d: 'm8.3 12.3 2.5 2.5 5-5.3', key: 'check' }],
  ]),
  22,
);
