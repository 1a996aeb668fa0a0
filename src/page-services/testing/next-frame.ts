/**
 * Resolves in the next animation frame's callback and drops its timestamp.
 */
export const nextFrame = (): Promise<void> => new Promise((resolve) => requestAnimationFrame(() => resolve()));
