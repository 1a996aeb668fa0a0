/**
 * Makes Node.js read the system's time zone again. Otherwise it keeps the zone of its start, though the person may have
 * travelled since. Deleting the variable does that even if it isn't set; assigning `undefined` would store that word.
 */
export function refreshTimeZone(): void {
  if (process.env.TZ === undefined) delete process.env.TZ;
}
