import type { AreaOverlay } from '../area-overlay-store';

type PresetPanelKind = 'list' | 'name';

/** The panel below the toolbar: the list of stored areas, or the form to name a new one. */
export interface PresetPanel {
  kind: PresetPanelKind;
  isLeaving: boolean;
  /** Panel to open after the closing animation of this one. */
  next: PresetPanelKind | null;
}

export const LEAVE_MS: Record<PresetPanelKind, number> = { list: 160, name: 140 };

const openPresetPanel = (overlay: AreaOverlay, kind: PresetPanelKind): void =>
  overlay.update({ presetPanel: { kind, isLeaving: false, next: null } });

export const isPresetPanelOpen = ({ state: { presetPanel } }: AreaOverlay): boolean =>
  presetPanel !== null && !presetPanel.isLeaving;

export function closePresetPanel(overlay: AreaOverlay, next: PresetPanelKind | null = null): void {
  const { presetPanel } = overlay.state;
  if (presetPanel && !presetPanel.isLeaving) {
    overlay.update({ presetPanel: { kind: presetPanel.kind, isLeaving: true, next } });
  }
}

export function finishClosing(overlay: AreaOverlay): void {
  const next = overlay.state.presetPanel?.next;
  if (next) openPresetPanel(overlay, next);
  else overlay.update({ presetPanel: null });
}

export function pressPresetButton(overlay: AreaOverlay, hasPresets: boolean): void {
  const { presetPanel } = overlay.state;
  // Counts an empty list as closed, because it isn't shown.
  const isOpen = presetPanel && !presetPanel.isLeaving && (presetPanel.kind === 'name' || hasPresets);
  if (!isOpen) openPresetPanel(overlay, hasPresets ? 'list' : 'name');
  else closePresetPanel(overlay, presetPanel.kind === 'name' && hasPresets ? 'list' : null);
}
