/**
 * Calls back in the second frame from now: by then, what the page has just changed is painted.
 * Gives the function that calls it off.
 */
export function afterTwoFrames(callback: () => void): () => void {
  let frame = requestAnimationFrame(() => {
    frame = requestAnimationFrame(callback);
  });
  return () => cancelAnimationFrame(frame);
}

export const twoFrames = (): Promise<void> => new Promise((resolve) => afterTwoFrames(resolve));
