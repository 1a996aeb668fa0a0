/*
 * Translates between the client's requests and rows in the account store. Rows are filed by user
 * under a key made of a table name and a kind, and reading and writing must build this key alike.
 * Writers check the body's shape first and answer with a status only.
 */
import { isJsonObject } from '../../src/contracts/base/json';
import type { Accounts } from './accounts';
import type { Answer, Call } from './http-service';

/** The presets that accounts keep in the backend. */
export function createUserPresets(accounts: Accounts) {
  /** Selects a user's presets by the client's query, `?user_id=eq.…&kind=eq.…`. */
  const select =
    (table: string) =>
    (userId: string, { query }: Call): object[] => {
      // "eq.abc" becomes "abc", and a missing parameter stays undefined.
      const asked = (column: string) => query.get(column)?.replace(/^eq\./, '');
      // Asking for another user's rows yields an empty list, not an error.
      return asked('user_id') === userId ? accounts.rowsOf(userId, `${table} ${asked('kind')}`) : [];
    };

  return {
    list: select('presets'),
    listPreferences: select('preferences'),
    upsertPreferences(userId: string, { body }: Call): Answer {
      if (!isJsonObject(body) || typeof body.kind !== 'string') return { status: 400 };
      if (body.user_id !== userId) return { status: 403 };
      // Stores a single row per kind, with null when no startup id is given.
      accounts.storeRows(userId, `preferences ${body.kind}`, [{ startup_client_id: body.startup_client_id ?? null }]);
      return { status: 201 };
    },
    replace(userId: string, { body }: Call): Answer {
      if (!isJsonObject(body) || !Array.isArray(body.p_presets)) return { status: 400 };
      const updated_at = new Date().toISOString();
      // The position in the list becomes the sort order, starting at 0, and all rows share one
      // timestamp.
      const rows = body.p_presets.map(({ clientId, name, payload, schemaVersion }, sort_order) => ({
        client_id: clientId,
        name,
        payload,
        schema_version: schemaVersion,
        sort_order,
        updated_at,
      }));
      accounts.storeRows(userId, `presets ${body.p_kind}`, rows);
      return { status: 204 };
    },
  };
}
