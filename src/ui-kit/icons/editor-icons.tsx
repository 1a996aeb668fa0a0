/*
 * Builds the editor's own icons with lucide's `createLucideIcon` from lists of SVG elements, so
 * that they take the same props as the library's icons. The alignment and text icons share two
 * small helpers for strokes and rounded bars. Each element has a `key` that must be unique within
 * its icon.
 */
import { createLucideIcon, type LucideIconNode } from 'lucide-react';

/** A framed landscape. */
export const BackgroundIcon = createLucideIcon('Background', [
  ['rect', { x: 3, y: 4, width: 18, height: 16, rx: 4, key: 'frame' }],
  ['path', { d: 'm3.6 17.4 4.7-4.9a1.8 1.8 0 0 1 2.6 0l5.9 6.2', key: 'hill' }],
  ['path', { d: 'm13.6 15.2 1.5-1.5a1.8 1.8 0 0 1 2.5 0l2.9 2.9', key: 'far-hill' }],
  ['circle', { cx: 15.6, cy: 9, r: 1.4, key: 'sun' }],
]);

/** A pointer arrow. */
export const MouseIcon = createLucideIcon('Mouse', [
  [
    'path',
    {
      d: 'M5.1 4.2 19.6 10a.8.8 0 0 1-.1 1.5l-5.6 1.6a1.5 1.5 0 0 0-1 1l-1.7 5.5a.8.8 0 0 1-1.5.1L4.1 5.2a.8.8 0 0 1 1-1Z',
      key: 'arrow',
    },
  ],
]);

/** A rounded square in four parts. */
export const LayoutIcon = createLucideIcon('Layout', [
  ['rect', { x: 3.5, y: 3.5, width: 17, height: 17, rx: 4, key: 'frame' }],
  ['path', { d: 'M12 3.5v17M3.5 12h17', key: 'cross' }],
]);

/**
 * The key is fixed, so an icon can have one `line`. Several strokes go into one path, each
 * starting with its own `M`.
 */
const line = (d: string): LucideIconNode => ['path', { d, key: 'line' }];
/**
 * The key comes from the position: two bars of one icon must not start at the same point.
 */
const bar = (x: number, y: number, width: number, height: number): LucideIconNode => [
  'rect',
  { x, y, width, height, rx: 1.5, key: `${x}-${y}` },
];

export const AlignTopIcon = createLucideIcon('AlignTop', [line('M4 4h16'), bar(6, 7.5, 4, 12), bar(14, 7.5, 4, 7)]);
/**
 * Both bars are centred on 12: 5 + 14 / 2 and 8 + 8 / 2. The line leaves out 6–10 and 14–18, where
 * the bars stand.
 */
export const AlignMiddleVIcon = createLucideIcon('AlignMiddleV', [
  line('M3 12h3M10 12h4M18 12h3'),
  bar(6, 5, 4, 14),
  bar(14, 8, 4, 8),
]);
export const AlignBottomIcon = createLucideIcon('AlignBottom', [
  line('M4 20h16'),
  bar(6, 4.5, 4, 12),
  bar(14, 9.5, 4, 7),
]);
export const AlignLeftIcon = createLucideIcon('AlignLeft', [line('M4 4v16'), bar(7.5, 6, 12, 4), bar(7.5, 14, 7, 4)]);
export const AlignMiddleHIcon = createLucideIcon('AlignMiddleH', [
  line('M12 3v3M12 10v4M12 18v3'),
  bar(5, 6, 14, 4),
  bar(8, 14, 8, 4),
]);
/**
 * Both bars end at 16.5 (4.5 + 12 and 9.5 + 7), 3.5 before the line at 20.
 */
export const AlignRightIcon = createLucideIcon('AlignRight', [
  line('M20 4v16'),
  bar(4.5, 6, 12, 4),
  bar(9.5, 14, 7, 4),
]);

export const TextAlignLeftIcon = createLucideIcon('TextAlignLeft', [line('M4 7h16M4 12h9M4 17h13')]);
/**
 * Every stroke has its middle at 12, such as 7.5 + 9 / 2.
 */
export const TextAlignCenterIcon = createLucideIcon('TextAlignCenter', [line('M4 7h16M7.5 12h9M5.5 17h13')]);
export const TextAlignRightIcon = createLucideIcon('TextAlignRight', [line('M4 7h16M11 12h9M7 17h13')]);
