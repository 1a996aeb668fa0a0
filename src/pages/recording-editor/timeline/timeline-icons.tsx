/*
 * Draws the timeline's icons as inline SVG that takes the colour of the surrounding text. They
 * share one wrapper, which sets the size, the grid and the fill, and two sets of stroke
 * attributes. A set spread on the wrapper is inherited by the shapes inside; spread on a single
 * shape, it leaves the others unstroked. Attributes written after a spread override it.
 */
import type { ReactNode, SVGProps } from 'react';

/**
 * Other SVG attributes, and the children too, reach the element through the rest spread. It comes
 * last there, so an icon can replace the default view box or fill.
 */
interface IconProps extends SVGProps<SVGSVGElement> {
  size: number;
  children: ReactNode;
}

/** Icon on a grid of 24 × 24, in the current text colour. */
const Icon = ({ size, ...rest }: IconProps) => (
  <svg width={size} height={size} viewBox="0 0 24 24" fill="currentColor" aria-hidden {...rest} />
);

const outline = { stroke: 'currentColor', strokeWidth: 1.7, strokeLinecap: 'round', strokeLinejoin: 'round' } as const;
const rounded = { stroke: 'currentColor', strokeWidth: 2.5, strokeLinejoin: 'round' } as const;

export const ZoomIcon = () => (
  <Icon size={20} {...outline} fillOpacity={0.2}>
    <circle cx="10.5" cy="10.5" r="7.5" />
    <path d="m16.2 16.2 5 5" />
  </Icon>
);

/**
 * The brackets are open paths, but SVG fills them as if they were closed, which gives them their
 * faint tint.
 */
export const SplitIcon = () => (
  <Icon size={22} {...outline} fillOpacity={0.2}>
    <path d="M2 6h3.5a2.5 2.5 0 0 1 2.5 2.5v7a2.5 2.5 0 0 1-2.5 2.5H2M22 6h-3.5a2.5 2.5 0 0 0-2.5 2.5v7a2.5 2.5 0 0 0 2.5 2.5H22" />
    <path d="M12 2v20" strokeWidth={2} />
  </Icon>
);

/**
 * The corner lines need `fill="none"`, or the area inside each angle would be filled.
 */
export const BottomBarCropIcon = () => (
  <Icon size={22} {...outline}>
    <rect x="6" y="6" width="12" height="12" rx="2.5" fillOpacity={0.2} />
    <path d="M6 2.5V9M2.5 6H9M18 15v6.5M15 18h6.5" fill="none" />
  </Icon>
);

export const TransportBackIcon = () => (
  <Icon size={20} {...rounded}>
    <path d="M21 6.5v11L13 12Z" opacity={0.4} />
    <path d="M11 6.5v11L3 12Z" />
  </Icon>
);

/**
 * Mirror image of the back icon, with each x replaced by 24 − x: 21 becomes 3 and 13 becomes 11.
 * Change both together.
 */
export const TransportForwardIcon = () => (
  <Icon size={20} {...rounded}>
    <path d="M3 6.5v11l8-5.5Z" opacity={0.4} />
    <path d="M13 6.5v11l8-5.5Z" />
  </Icon>
);

/**
 * The wider stroke follows the spread, so 3 replaces 2.5.
 */
export const TransportPlayIcon = () => (
  <Icon size={24} {...rounded} strokeWidth={3}>
    <path d="M8 5.5v13L19 12Z" />
  </Icon>
);

/**
 * Has a grid of 20 at a size of 20, so one unit is one pixel. The radius of 3 is half the bar's
 * width and makes the ends fully round.
 */
export const TransportPauseIcon = () => (
  <Icon size={20} viewBox="0 0 20 20">
    <rect x="2.5" y="2" width="6" height="16" rx="3" />
    <rect x="11.5" y="2" width="6" height="16" rx="3" />
  </Icon>
);

/**
 * The grid of 24 is drawn at 32 px, so the stroke of 1.4 units is about 1.9 px wide.
 */
export const AddAssetButtonIcon = () => (
  <Icon size={32}>
    <rect width="24" height="24" rx="6" opacity={0.05} />
    <path d="M12 7.5v9M7.5 12h9" {...outline} strokeWidth={1.4} />
  </Icon>
);

/**
 * The tick is part of the same path as the disc. With the even-odd rule it becomes a hole through
 * which the background shows.
 */
export const SelectedCheckIcon = () => (
  <Icon size={16}>
    <path
      fillRule="evenodd"
      d="M12 1a11 11 0 1 0 0 22 11 11 0 0 0 0-22Zm5.7 7.9-1.7-1.6-5.5 6L8 10.8l-1.7 1.7 4.3 4.3Z"
    />
  </Icon>
);

export const AddTitleCardIcon = () => (
  <Icon size={24}>
    <circle cx="12" cy="12" r="11" opacity={0.4} />
    <path d="M12 7.5v9M7.5 12h9" {...outline} />
  </Icon>
);

export const ConnectIcon = () => (
  <Icon size={24}>
    <circle cx="12" cy="12" r="11" fill="var(--accent)" opacity={0.4} />
    <path d="M10 9H8.5a3 3 0 0 0 0 6H10M14 9h1.5a3 3 0 0 1 0 6H14M9.5 12h5" {...outline} fill="none" />
  </Icon>
);

/**
 * The filled path is only the left half of the drop; the four lines of different lengths stand for
 * the right half.
 */
export const BlurOverlayIcon = () => (
  <Icon size={24}>
    <path d="M12 2C8 6.5 4.5 10 4.5 14.5A7.5 7.5 0 0 0 12 22Z" />
    <path d="M14 7h1.2M14 10.5h3.3M14 14h4.6M14 17.5h3.7" {...outline} />
  </Icon>
);

/**
 * The lower edge of the hills repeats the frame's corner radius of 5, so a change to `rx` needs
 * the same change in the path.
 */
export const ImageOverlayIcon = () => (
  <Icon size={24}>
    <rect x="2" y="3" width="20" height="18" rx="5" opacity={0.4} />
    <circle cx="8" cy="9" r="2.2" />
    <path d="m2.4 18 4.4-3.6 3.2 2.2 6-5.6 6 4.5v.5a5 5 0 0 1-5 5H7a5 5 0 0 1-4.6-3Z" />
  </Icon>
);

export const TextOverlayIcon = () => (
  <Icon size={24} {...outline} strokeWidth={1.8} fill="none">
    <path d="M4.5 8V5h15v3" opacity={0.55} />
    <path d="M12 5v14.5M8.5 19.5h7" />
  </Icon>
);

export const TrimScissorsIcon = () => (
  <Icon size={20}>
    <path d="m8.5 9 13 9M8.5 15l13-9" {...outline} strokeWidth={2.4} opacity={0.4} />
    <circle cx="5.5" cy="7" r="2.8" {...outline} strokeWidth={2.4} fill="none" />
    <circle cx="5.5" cy="17" r="2.8" {...outline} strokeWidth={2.4} fill="none" />
  </Icon>
);
