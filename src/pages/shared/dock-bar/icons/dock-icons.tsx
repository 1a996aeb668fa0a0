/*
 * Defines the dock's icons as small SVG components. Most are made by `createIcon`, which puts a
 * fixed drawing into an SVG that can be scaled, and they share a few style objects and shapes so
 * that strokes and fills match. The crossed-out icons reuse the normal shapes, dimmed and with a
 * slash on top.
 */
import type { ReactNode } from 'react';

export interface DockIconProps {
  /** Width and height in pixels. */
  size?: number;
  className?: string | undefined;
}

/* Fill for the enclosed areas of icons. All icons are white, for dark backgrounds. */
const veil = { fill: 'white', fillOpacity: 0.2 };
/**
 * `as const` keeps `'round'` as a literal type, which the SVG attributes require.
 */
const line = { stroke: 'white', strokeLinecap: 'round', strokeLinejoin: 'round' } as const;
/**
 * SVG fills shapes with black by default, so open strokes have to switch the fill off.
 */
const lineOnly = { ...line, fill: 'none' };

/**
 * The drawing is created once and shared by all uses of an icon, so it can't depend on props. Only
 * the outer size varies, and `viewBox` scales the content to it. The SVG is hidden from assistive
 * technology, so a button that shows only an icon needs its own label.
 */
function createIcon(defaultSize: number, viewBox: string, drawing: ReactNode) {
  return ({ size = defaultSize, className }: DockIconProps) => (
    <svg aria-hidden width={size} height={size} viewBox={viewBox} className={className}>
      {drawing}
    </svg>
  );
}

/**
 * Calls `place` row by row: (0, 0), (1, 0), (2, 0), then (0, 1) and so on. The result is an array,
 * so each element needs a key.
 */
const eachOfNine = (place: (column: number, row: number) => ReactNode) =>
  [0, 1, 2].flatMap((row) => [0, 1, 2].map((column) => place(column, row)));

/**
 * The lens consists of two circles inside the body. Under `evenodd` the outer one cuts a hole and
 * the inner one is filled again, which leaves a clear ring around a white centre.
 */
const camera = (
  <path
    fill="white"
    fillRule="evenodd"
    d="M9.1 5.1A2.6 2.6 0 0 1 11.2 4h1.6a2.6 2.6 0 0 1 2.1 1.1l.75 1.05c.19.26.49.42.81.42H18a3.5 3.5 0 0 1 3.5 3.5V16a3.5 3.5 0 0 1-3.5 3.5H6A3.5 3.5 0 0 1 2.5 16v-5.93A3.5 3.5 0 0 1 6 6.57h1.54c.32 0 .62-.16.81-.42ZM12 9.05a3.75 3.75 0 1 0 0 7.5 3.75 3.75 0 0 0 0-7.5Zm0 1.8a1.95 1.95 0 1 1 0 3.9 1.95 1.95 0 0 1 0-3.9Z"
  />
);
/**
 * Drawn for a box of 20 units, unlike the camera with its 24.
 */
const microphone = (
  <>
    <rect x="7.1" y="2" width="5.8" height="10" rx="2.9" fill="white" />
    <path {...lineOnly} strokeWidth="1.5" d="M4.5 9.2a5.5 5.5 0 0 0 11 0M10 14.7v2.8" />
  </>
);
/** A dark line separates the slash from the icon behind it. */
const slash = (
  <>
    <path {...lineOnly} stroke="#3a3a3a" strokeWidth="1.8" d="M5.9 3.9 21.1 19.1" />
    <path {...lineOnly} strokeWidth="1.8" d="M4.5 4.5 19.5 19.5" />
  </>
);

export const AreaIcon = createIcon(
  26,
  '0 0 26 26',
  <>
    <path
      {...lineOnly}
      strokeWidth="1.5"
      d="M4 9V8.5A4.5 4.5 0 0 1 8.5 4H9M17 4h.5A4.5 4.5 0 0 1 22 8.5V9M22 17v.5a4.5 4.5 0 0 1-4.5 4.5H17M9 22h-.5A4.5 4.5 0 0 1 4 17.5V17M12 4h2M22 12v2M14 22h-2M4 14v-2"
    />
    <rect {...veil} x="7.5" y="7.5" width="11" height="11" rx="2.5" />
  </>,
);

/**
 * `line` sets no fill, so it can follow `veil` and both apply. `lineOnly` in its place would
 * remove the translucent fill.
 */
export const FullScreenIcon = createIcon(
  26,
  '0 0 26 26',
  <>
    <rect {...veil} {...line} strokeWidth="1.5" x="3.5" y="4.5" width="19" height="13.5" rx="3.5" />
    <path {...lineOnly} strokeWidth="1.5" d="M9.5 21.5h7" />
  </>,
);

export const WindowIcon = createIcon(
  26,
  '0 0 26 26',
  <>
    <rect {...veil} {...line} strokeWidth="1.5" x="3.5" y="4.5" width="19" height="17" rx="3.5" />
    <rect x="6.5" y="7.5" width="5" height="3" rx="1.25" fill="white" />
  </>,
);

export const RecordIcon = createIcon(
  20,
  '0 0 20 20',
  <circle {...veil} {...line} strokeWidth="1.5" cx="10" cy="10" r="7" />,
);

export const CaptureIcon = createIcon(
  20,
  '0 0 20 20',
  <>
    <path
      {...lineOnly}
      strokeWidth="1.5"
      d="M3 6.75V6a3 3 0 0 1 3-3h.75M13.25 3H14a3 3 0 0 1 3 3v.75M17 13.25V14a3 3 0 0 1-3 3h-.75M6.75 17H6a3 3 0 0 1-3-3v-.75"
    />
    <rect {...veil} x="6" y="6" width="8" height="8" rx="2" />
  </>,
);

export const CameraIcon = createIcon(24, '0 0 24 24', camera);

/**
 * The opacity is on the group, so the camera fades as a whole while the slash stays at full
 * strength. The slash comes last to lie on top.
 */
export const NoCameraIcon = createIcon(
  18,
  '0 0 24 24',
  <>
    <g opacity="0.4">{camera}</g>
    {slash}
  </>,
);

export const MicrophoneIcon = createIcon(20, '0 0 20 20', microphone);

/**
 * The slash needs a box of 24 units, so the microphone is enlarged from its 20 units: 20 × 1.2 =
 * 24.
 */
export const NoMicrophoneIcon = createIcon(
  18,
  '0 0 24 24',
  <>
    <g opacity="0.4" transform="scale(1.2)">
      {microphone}
    </g>
    {slash}
  </>,
);

/**
 * A stroke of 1.33 in a box of 16 units is about 1.5 pixels wide at the default size: 1.33 × 18 /
 * 16 ≈ 1.5.
 */
export const BinIcon = createIcon(
  18,
  '0 0 16 16',
  <path
    {...veil}
    {...line}
    strokeWidth="1.33"
    d="M2.9 4.6h10.2M5.9 4.4v-.6a1.3 1.3 0 0 1 1.3-1.3h1.6a1.3 1.3 0 0 1 1.3 1.3v.6M4 4.6l.5 7.2a1.8 1.8 0 0 0 1.8 1.7h3.4a1.8 1.8 0 0 0 1.8-1.7l.5-7.2"
  />,
);

export const RestartIcon = createIcon(
  18,
  '0 0 16 16',
  <>
    <path
      {...lineOnly}
      strokeWidth="1.33"
      d="M2.6 7.2A5.5 5.5 0 0 1 12.6 5M13.1 2.6V5.2h-2.6M13.4 8.8A5.5 5.5 0 0 1 3.4 11M2.9 13.4v-2.6h2.6"
    />
    <circle {...veil} cx="8" cy="8" r="2.4" />
  </>,
);

/**
 * Both bars inherit fill and stroke from the group.
 */
export const PauseIcon = createIcon(
  18,
  '0 0 16 16',
  <g {...veil} {...line} strokeWidth="1.33">
    <rect x="3.3" y="2.8" width="3.4" height="10.4" rx="1.3" />
    <rect x="9.3" y="2.8" width="3.4" height="10.4" rx="1.3" />
  </g>,
);

export const ResumeIcon = createIcon(
  18,
  '0 0 16 16',
  <path
    {...veil}
    {...line}
    strokeWidth="1.33"
    d="M4.7 4.1a1.3 1.3 0 0 1 2-1.1l6 3.9a1.3 1.3 0 0 1 0 2.2l-6 3.9a1.3 1.3 0 0 1-2-1.1Z"
  />,
);

export const StopIcon = createIcon(18, '0 0 18 18', <rect x="3" y="3" width="12" height="12" rx="3.25" fill="white" />);

export const EditIcon = createIcon(
  18,
  '0 0 16 16',
  <>
    <path
      {...veil}
      {...line}
      strokeWidth="1.33"
      d="m2.8 13.2.7-3a1.3 1.3 0 0 1 .35-.62l6.2-6.2a1.7 1.7 0 0 1 2.4 0l.17.17a1.7 1.7 0 0 1 0 2.4l-6.2 6.2a1.3 1.3 0 0 1-.62.35Z"
    />
    <path {...lineOnly} strokeWidth="1.33" d="m8.9 4.6 2.5 2.5" />
  </>,
);

/**
 * The centres lie at 4.5, 9 and 13.5, which leaves equal margins in the box of 18 units.
 */
export const MoreDotsIcon = createIcon(
  18,
  '0 0 18 18',
  eachOfNine((column, row) => (
    <circle key={`${column} ${row}`} cx={4.5 + column * 4.5} cy={4.5 + row * 4.5} r="1.2" fill="white" />
  )),
);

/**
 * The box starts at 10, not 0. The squares begin at 12.4, 16.6 and 20.8 and the last ends at 23.6,
 * so 2.4 units remain on each side. Squares with an odd sum of column and row are dimmed, which
 * keeps the corners and the centre bright.
 */
export const ExpandedDotsIcon = createIcon(
  18,
  '10 10 16 16',
  eachOfNine((column, row) => (
    <rect
      key={`${column} ${row}`}
      x={12.4 + column * 4.2}
      y={12.4 + row * 4.2}
      width="2.8"
      height="2.8"
      rx="0.9"
      fill="white"
      fillOpacity={(column + row) % 2 === 1 ? 0.4 : 1}
    />
  )),
);

/**
 * The tick is a hole in the disc, cut by `evenodd`.
 */
export const CheckIcon = createIcon(
  16,
  '0 0 16 16',
  <path
    fill="white"
    fillRule="evenodd"
    d="M8 1.5a6.5 6.5 0 1 0 0 13 6.5 6.5 0 0 0 0-13ZM5.63 7.82 7.14 9.33 10.32 5.43A.75.75 0 0 1 11.48 6.37L7.78 10.92A.75.75 0 0 1 6.67 10.98L4.57 8.88A.75.75 0 0 1 5.63 7.82Z"
  />,
);

/**
 * The disc fills only 22 of the 32 units, so at a size of 32 it is 22 pixels wide, with clear
 * space around it.
 */
export const CloseIcon = createIcon(
  24,
  '0 0 32 32',
  <path
    fill="white"
    fillRule="evenodd"
    d="M16 5a11 11 0 1 0 0 22 11 11 0 0 0 0-22ZM17.48 16 20.56 19.08A1.05 1.05 0 0 1 19.08 20.56L16 17.48 12.92 20.56A1.05 1.05 0 0 1 11.44 19.08L14.52 16 11.44 12.92A1.05 1.05 0 0 1 12.92 11.44L16 14.52 19.08 11.44A1.05 1.05 0 0 1 20.56 12.92Z"
  />,
);

/** A small arrow. Its width is larger than its height. */
export function DropdownArrowIcon({ size = 6, className }: DockIconProps) {
  // Rounds the height up to whole pixels: a size of 6 gives 4.2 and thus 5, and 8 gives 5.6 and
  // thus 6.
  return (
    <svg aria-hidden width={size} height={Math.ceil(size * 0.7)} viewBox="0 0 10 7" className={className}>
      <path {...lineOnly} strokeWidth="1.8" d="M1.5 1.75 5 5.25l3.5-3.5" />
    </svg>
  );
}
