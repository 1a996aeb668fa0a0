/** Result of an action, with an error for the user. `Given` has the additional fields of a success. */
export type ActionResult<Given = unknown> = ({ ok: true } & Given) | { ok: false; error: string };

/** Result of an action that starts with a dialog, which the user may cancel. */
export type DialogResult<Given = unknown> = ActionResult<Given> | { ok: false; cancelled: true };
