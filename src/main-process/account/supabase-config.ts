import { readBuildSettings } from '../build-settings';
import { readDevelopmentSettings } from '../development-settings';
import { readEnvironmentSetting } from '../environment-setting';

interface SupabaseConfig {
  url: string;
  /** The public API key that every call contains. It identifies the project and isn't a secret. */
  anonKey: string;
}

/**
 * Returns the two names that an environment variable may have: with the prefix that the pages' build requires, and
 * without it.
 */
const withPublicVariant = (name: string) => [`VITE_${name}`, name];

const urlNames = withPublicVariant('SUPABASE_URL');
const keyNames = ['SUPABASE_PUBLISHABLE_KEY', 'SUPABASE_ANON_KEY'].flatMap(withPublicVariant);

/** Returns the backend's address and key, or null if they aren't configured. Nobody can sign in then. */
export function readSupabaseConfig(scriptsFolder?: string): SupabaseConfig | null {
  const development = readDevelopmentSettings();
  const build = readBuildSettings('supabase-runtime-config.json', scriptsFolder);
  // Reads a setting of the backend from the first source that has it. An empty value counts as a value.
  const read = (names: string[], buildName: string) => {
    const values = [...names.map(readEnvironmentSetting), ...names.map((name) => development[name])];
    return values.find((value) => value !== undefined) ?? build[buildName];
  };
  const url = read(urlNames, 'supabaseUrl');
  const anonKey = read(keyNames, 'supabaseAnonKey');
  return typeof url === 'string' && typeof anonKey === 'string' && url && anonKey ? { url, anonKey } : null;
}
