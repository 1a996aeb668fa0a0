/**
 * Calls back in the second frame from now, when the latest changes of the page have been painted. Returns a function
 * that cancels this.
 */
export function afterTwoFrames(callback: () => void): () => void {
  let frame = requestAnimationFrame(() => {
    frame = requestAnimationFrame(callback);
  });
  return () => cancelAnimationFrame(frame);
}

export const twoFrames = (): Promise<void> => new Promise((resolve) => afterTwoFrames(resolve));
