/*
 * Writes one setting of a domain, or returns either a single value or the whole domain as an XML
 * property list.
 */
import { build } from 'plist';
import { runCommand } from '../run-program';
import { readSettings, writeSetting } from '../settings';
import { systemFolder } from '../system-state';

await runCommand(([action, domain = '', key = '', value]) => {
  const folder = systemFolder();
  // An empty value is still written; only a missing one falls through to the usage error at the
  // end.
  if (action === 'write' && value !== undefined) return writeSetting(folder, domain, key, value);
  const settings = readSettings(folder, domain);
  if (action === 'export' && key === '-') return `${build(settings as Parameters<typeof build>[0])}\n`;
  if (action === 'read' && key in settings) return `${settings[key]}\n`;
  if (action === 'read') throw new Error(`The domain/default pair of (${domain}, ${key}) does not exist`);
  throw new Error('usage: defaults write DOMAIN KEY VALUE | read DOMAIN KEY | export DOMAIN -');
});
