/** The answer of an action whose failure is told to the user. */
export type ActionResult = { ok: true } | { ok: false; error: string };
