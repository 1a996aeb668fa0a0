import { powerSaveBlocker } from 'electron';

let blockerId: number | null = null;

/** Keeps the display awake. A recording goes on without it where the system refuses. */
export function blockDisplaySleep(): void {
  if (blockerId !== null) return;
  try {
    blockerId = powerSaveBlocker.start('prevent-display-sleep');
  } catch (error) {
    console.warn('[recording] The display may go to sleep while it is recorded:', error);
  }
}

export function allowDisplaySleep(): void {
  if (blockerId === null) return;
  try {
    if (powerSaveBlocker.isStarted(blockerId)) powerSaveBlocker.stop(blockerId);
  } catch (error) {
    console.warn('[recording] The display may stay awake:', error);
  }
  blockerId = null;
}
