import { readBuildSettings } from '../build-settings';
import { readDevelopmentSettings } from '../development-settings';
import { readEnvironmentSetting } from '../environment-setting';

interface SupabaseConfig {
  url: string;
  /** Sent with every call. It names the project and protects nothing. */
  anonKey: string;
}

/** The pages' build takes over variables with this prefix only. */
const withPublicVariant = (name: string) => [`VITE_${name}`, name];

const urlNames = withPublicVariant('SUPABASE_URL');
const keyNames = ['SUPABASE_PUBLISHABLE_KEY', 'SUPABASE_ANON_KEY'].flatMap(withPublicVariant);

/** Where the hosted backend is; null while that is not set, so that nobody can sign in. */
export function readSupabaseConfig(scriptsFolder?: string): SupabaseConfig | null {
  const development = readDevelopmentSettings();
  const build = readBuildSettings('supabase-runtime-config.json', scriptsFolder);
  // An empty value is a value too: it wins over the sources after it.
  const read = (names: string[], buildName: string) => {
    const values = [...names.map(readEnvironmentSetting), ...names.map((name) => development[name])];
    return values.find((value) => value !== undefined) ?? build[buildName];
  };
  const url = read(urlNames, 'supabaseUrl');
  const anonKey = read(keyNames, 'supabaseAnonKey');
  return typeof url === 'string' && typeof anonKey === 'string' && url && anonKey ? { url, anonKey } : null;
}
