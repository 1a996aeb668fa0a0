import { isJsonObject } from '../../src/contracts/base/json';
import type { Answer, Call } from './http-service';

/** The presets that accounts keep in the backend. */
export function createUserPresets() {
  const lists = new Map<string, object[]>();
  const keyOf = (userId: string, kind: unknown) => `${userId} ${kind}`;

  return {
    /** As the client asks: `?user_id=eq.…&kind=eq.…` */
    list: (userId: string, { query }: Call): object[] => {
      const asked = (column: string) => query.get(column)?.replace(/^eq\./, '');
      return asked('user_id') === userId ? (lists.get(keyOf(userId, asked('kind'))) ?? []) : [];
    },
    replace(userId: string, { body }: Call): Answer {
      if (!isJsonObject(body) || !Array.isArray(body.p_presets)) return { status: 400 };
      const updated_at = new Date().toISOString();
      const rows = body.p_presets.map(({ clientId, name, payload, schemaVersion }, sort_order) => ({
        client_id: clientId,
        name,
        payload,
        schema_version: schemaVersion,
        sort_order,
        updated_at,
      }));
      lists.set(keyOf(userId, body.p_kind), rows);
      return { status: 204 };
    },
  };
}
