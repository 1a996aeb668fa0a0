/**
 * Makes Node.js read the system's time zone again, since the user may have travelled since the start. Deleting the
 * variable has this effect even if it isn't set. Assigning `undefined` would store that word.
 */
export function refreshTimeZone(): void {
  if (process.env.TZ === undefined) delete process.env.TZ;
}
