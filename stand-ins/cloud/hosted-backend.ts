import { type AccountRecords, Accounts, RefreshRefused, type User } from './accounts';
import buildSettings from './build-settings.json';
import { type Answer, type Call, type HttpService, startHttpService } from './http-service';
import { createUserPresets } from './user-presets';

export interface HostedBackend extends HttpService {
  /** The key that every client sends. It names the project and protects nothing. */
  readonly publishableKey: string;
  readonly accounts: Accounts;
}

export interface HostedBackendOptions {
  records?: AccountRecords | undefined;
  save?: (records: AccountRecords) => void;
}

const refuse = (status: number, code: string, message: string): Answer => ({
  status,
  body: { code: status, error_code: code, msg: message },
});

function routesOf(accounts: Accounts): Record<string, (call: Call) => Answer> {
  /** Only a 401 tells the application that its access token no longer counts. */
  const forUser = (answer: (user: User, call: Call) => Answer) => (call: Call) => {
    const user = accounts.userOf(call.headers.authorization?.replace(/^Bearer /, '') ?? '');
    return user ? answer(user, call) : refuse(401, 'bad_jwt', 'invalid JWT: token is expired or revoked');
  };
  const asUser = (answer: (user: User, call: Call) => unknown) =>
    forUser((user, call) => ({ status: 200, body: answer(user, call) }));
  const presets = createUserPresets();

  return {
    'POST /auth/v1/token': ({ query, body }) => {
      const grant = query.get('grant_type');
      if (grant !== 'refresh_token') {
        return refuse(400, 'unsupported_grant_type', `The grant type "${grant}" is not supported.`);
      }
      const refreshToken = (body as { refresh_token?: unknown } | undefined)?.refresh_token;
      if (typeof refreshToken !== 'string') return refuse(400, 'validation_failed', 'refresh_token required');
      try {
        return { status: 200, body: accounts.refresh(refreshToken) };
      } catch (error) {
        if (error instanceof RefreshRefused) return refuse(400, error.code, error.message);
        throw error;
      }
    },
    'GET /auth/v1/user': asUser((user) => user),
    'POST /rest/v1/rpc/get_account_access': asUser((user) => ({ status: accounts.accessOf(user.id) })),
    'GET /rest/v1/user_preset_preferences': asUser((user, call) => presets.listPreferences(user.id, call)),
    'POST /rest/v1/user_preset_preferences': forUser((user, call) => presets.upsertPreferences(user.id, call)),
    'GET /rest/v1/user_presets': asUser((user, call) => presets.list(user.id, call)),
    'POST /rest/v1/rpc/replace_user_presets': forUser((user, call) => presets.replace(user.id, call)),
  };
}

/** The part of the hosted backend that a signed-in application asks. */
export async function startHostedBackend(options: HostedBackendOptions = {}): Promise<HostedBackend> {
  const publishableKey = buildSettings.VITE_SUPABASE_PUBLISHABLE_KEY;
  const accounts = new Accounts(options.records, options.save);
  const routes = routesOf(accounts);
  const service = await startHttpService((call) => {
    if (call.headers.apikey !== publishableKey) return refuse(401, 'no_api_key', 'No API key found in request');
    const route = routes[call.name];
    return route ? route(call) : refuse(404, 'not_found', `The local backend does not answer "${call.name}".`);
  });
  return { ...service, publishableKey, accounts };
}
