import { DockTooltip, DockTooltipSimple } from '../dock-tooltip/dock-tooltip';
import type { RowTooltips } from './use-row-tooltips';

export interface RowTooltipText {
  label: string;
  shortcut?: string;
  shortcutWidth?: number;
}

/** The tooltip for a group of buttons. `texts` contains the names that were passed to `tooltips.anchor`. */
export function RowTooltip({ tooltips, texts }: { tooltips: RowTooltips; texts: Record<string, RowTooltipText> }) {
  const text = tooltips.visibleId === null ? undefined : texts[tooltips.visibleId];
  if (!text) return null;
  const { label, shortcut, ...badge } = text;
  return shortcut ? (
    <DockTooltip label={label} shortcut={shortcut} left={tooltips.left} {...badge} />
  ) : (
    <DockTooltipSimple label={label} left={tooltips.left} />
  );
}
