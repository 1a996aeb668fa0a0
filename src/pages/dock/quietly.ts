/** Waits for something that may fail without changing what comes next. */
export const quietly = async (step: Promise<unknown> | undefined): Promise<void> => {
  await step?.catch(() => {});
};
