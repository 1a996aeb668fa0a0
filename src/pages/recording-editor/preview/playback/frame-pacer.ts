const SLOT_MS = 1000 / 60;
const SHORTEST_GAP_MS = 12.5;

/** Tells for each animation frame whether to draw it: about 60 a second, however fast the display is. */
export function createFramePacer(): (nowMs: number) => boolean {
  let slotMs = -Infinity;
  return (nowMs) => {
    const sinceSlotMs = nowMs - slotMs;
    if (sinceSlotMs < SHORTEST_GAP_MS) return false;
    slotMs = sinceSlotMs >= 2 * SLOT_MS ? nowMs : slotMs + SLOT_MS;
    return true;
  };
}
