/** The answer of an action whose failure is told to the user. `Given` is what a success brings. */
export type ActionResult<Given = unknown> = ({ ok: true } & Given) | { ok: false; error: string };

/** The same for an action that begins with a dialog. */
export type DialogResult<Given = unknown> = ActionResult<Given> | { ok: false; cancelled: true };
