/** Returns the number of decimal places of a step. */
export const decimalsOf = (step: number): number => String(step).split('.')[1]?.length ?? 0;

/** Rounds away errors of binary fractions: three steps of 0.1 are 0.3. */
export const withDecimals = (value: number, decimals: number): number => Number(value.toFixed(decimals));

export function roundToStep(value: number, step: number): number {
  if (!Number.isFinite(step) || step <= 0) return value;
  return withDecimals(Math.round(value / step) * step, decimalsOf(step));
}
