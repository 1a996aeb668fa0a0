/*
 * Answers the sign-in, account and preset calls of the application from memory. A call is first
 * looked up among the open routes, which are the browser sign-in pages and the captcha, then has
 * to show the publishable key, and only then reaches the main route table. There, routes for a
 * user turn the bearer token into an account before they run. The routes and the returned object
 * share one account store, so a test that changes an account there affects the next call.
 */
import { type AccountRecords, Accounts, RefreshRefused, type User } from './accounts';
import { BrowserSignIn } from './browser-sign-in';
import buildSettings from './build-settings.json';
import { Captcha } from './captcha';
import { type Answer, type Call, type HttpService, refuse, startHttpService } from './http-service';
import { createUserPresets } from './user-presets';

export interface HostedBackend extends HttpService {
  /** The key that every client sends. It names the project and protects nothing. */
  readonly publishableKey: string;
  readonly accounts: Accounts;
  readonly signIn: BrowserSignIn;
  readonly captcha: Captcha;
}

interface HostedBackendOptions {
  /**
   * If this port is taken, the service uses any free one, so read `origin` for the real address.
   */
  preferredPort?: number;
  /**
   * Undefined at a first start, when nothing has been stored yet.
   */
  records?: AccountRecords | undefined;
  /**
   * May throw: a call during which it does so gets status 500.
   */
  save?: (records: AccountRecords) => void;
}

/**
 * Turns `Bearer abc` into `abc`. A header without that prefix is returned whole.
 */
const bearerOf = ({ headers }: Call) => headers.authorization?.replace(/^Bearer /, '') ?? '';

function routesOf(accounts: Accounts, signIn: BrowserSignIn): Record<string, (call: Call) => Answer> {
  /** Answers 401 without a valid access token. No other status makes the application drop its token. */
  const forUser = (answer: (user: User, call: Call) => Answer) => (call: Call) => {
    // Looks the token up at each call, so a sign-in that was ended is refused from the next call
    // on.
    const user = accounts.userOf(bearerOf(call));
    return user ? answer(user, call) : refuse(401, 'bad_jwt', 'invalid JWT: token is expired or revoked');
  };
  // For routes whose success is a plain 200 with a body. Routes that choose their own status, such
  // as 204 or 403, use `forUser`.
  const asUser = (answer: (user: User, call: Call) => unknown) =>
    forUser((user, call) => ({ status: 200, body: answer(user, call) }));
  const presets = createUserPresets(accounts);

  return {
    'POST /auth/v1/token': (call) => {
      const { query, body } = call;
      const grant = query.get('grant_type');
      // Neither grant asks for an access token, because this route is where clients get one.
      if (grant === 'pkce') return signIn.exchangeCode(call);
      if (grant !== 'refresh_token') {
        return refuse(400, 'unsupported_grant_type', `The grant type "${grant}" is not supported.`);
      }
      // The body is undefined for an empty request and can be any JSON value, so its shape is
      // checked before use.
      const refreshToken = (body as { refresh_token?: unknown } | undefined)?.refresh_token;
      if (typeof refreshToken !== 'string') return refuse(400, 'validation_failed', 'refresh_token required');
      try {
        return { status: 200, body: accounts.refresh(refreshToken) };
      } catch (error) {
        // Only a refused token is the client's fault. Other errors, such as a failed save, go on
        // to the HTTP service, which answers 500.
        if (error instanceof RefreshRefused) return refuse(400, error.code, error.message);
        throw error;
      }
    },
    'POST /auth/v1/otp': (call) => signIn.sendLink(call),
    'POST /auth/v1/logout': forUser((user, call) => {
      // The scope `local` ends the sign-in of this token alone. Any other scope, or none, ends the
      // user's sign-ins everywhere.
      if (call.query.get('scope') === 'local') accounts.signOut(bearerOf(call));
      else accounts.revokeSignIns(user.id);
      return { status: 204 };
    }),
    'POST /functions/v1/delete-account': asUser((user) => {
      accounts.remove(user.id);
      return { deleted: true };
    }),
    'PUT /auth/v1/user': asUser((user, { body }) => accounts.rename(user.id, Object(Object(body).data))),
    'GET /auth/v1/user': asUser((user) => user),
    'POST /rest/v1/rpc/get_account_access': asUser((user) => ({ status: accounts.accessOf(user.id) })),
    'GET /rest/v1/user_preset_preferences': asUser((user, call) => presets.listPreferences(user.id, call)),
    'POST /rest/v1/user_preset_preferences': forUser((user, call) => presets.upsertPreferences(user.id, call)),
    'GET /rest/v1/user_presets': asUser((user, call) => presets.list(user.id, call)),
    'POST /rest/v1/rpc/replace_user_presets': forUser((user, call) => presets.replace(user.id, call)),
  };
}

/** Serves the part of the hosted backend's API that the application uses. */
export async function startHostedBackend(options: HostedBackendOptions = {}): Promise<HostedBackend> {
  const publishableKey = buildSettings.VITE_SUPABASE_PUBLISHABLE_KEY;
  const accounts = new Accounts(options.records, options.save);
  const captcha = new Captcha();
  // Gets the same captcha object that serves the captcha routes and that tests can reach.
  const signIn = new BrowserSignIn(accounts, captcha);
  const openRoutes = { ...signIn.pages, ...captcha.routes };
  const routes = routesOf(accounts, signIn);
  const service = await startHttpService((call) => {
    // Comes before the key check, because a browser that opens a page can't add an `apikey`
    // header.
    const openRoute = openRoutes[call.name];
    if (openRoute) return openRoute(call);
    // Comes before the route lookup, so an unknown call without the key gets 401, not 404.
    if (call.headers.apikey !== publishableKey) return refuse(401, 'no_api_key', 'No API key found in request');
    const route = routes[call.name];
    return route ? route(call) : refuse(404, 'not_found', `The local backend does not answer "${call.name}".`);
  }, options.preferredPort);
  // The copied methods keep working, because they use the service's local variables and not
  // `this`.
  return { ...service, publishableKey, accounts, signIn, captcha };
}
