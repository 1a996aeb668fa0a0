const SLOT_MS = 1000 / 60;
const SHORTEST_GAP_MS = 12.5;

/** Returns a function that decides whether to draw an animation frame: about 60 a second, even on faster displays. */
export function createFramePacer(): (nowMs: number) => boolean {
  let slotMs = -Infinity;
  return (nowMs) => {
    const sinceSlotMs = nowMs - slotMs;
    if (sinceSlotMs < SHORTEST_GAP_MS) return false;
    slotMs = sinceSlotMs >= 2 * SLOT_MS ? nowMs : slotMs + SLOT_MS;
    return true;
  };
}
