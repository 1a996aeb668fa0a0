/** Waits for a step whose failure doesn't matter. */
export const quietly = async (step: Promise<unknown> | undefined): Promise<void> => {
  await step?.catch(() => {});
};
