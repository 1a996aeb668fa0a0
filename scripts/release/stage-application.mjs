// Builds the content of a package, without stand-ins, source maps and packages that are only needed by pages.
import { cpSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { buildMainProcess, buildPagesWith } from '../build.mjs';
import { toPageVariables, toRuntimeConfigs } from './release-settings.mjs';

const root = path.resolve(import.meta.dirname, '../..');
const readJson = (name) => JSON.parse(readFileSync(path.join(root, name), 'utf8'));
const writeJson = (file, content) => writeFileSync(file, `${JSON.stringify(content, null, 2)}\n`);

/**
 * Package of the speech engine. It is added by name, because the bundler doesn't see that it is loaded when a
 * transcript is made.
 */
const SPEECH_ENGINE = 'sherpa-onnx-node';

function importedPackages(bundles) {
  const imports = bundles.flatMap(({ metafile }) => Object.values(metafile.outputs).flatMap((file) => file.imports));
  return imports
    .filter(({ external, path: name }) => external && !/^(node:|electron($|\/))/.test(name))
    .map(({ path: name }) => /^(@[^/]+\/)?[^/]+/.exec(name)[0]);
}

/** Returns the folders of these packages and their dependencies, as far as they are installed for this system. */
function packageFolders(names) {
  const { packages } = readJson('package-lock.json');
  const folders = new Set();
  function add(name, from) {
    const folder = path.posix.join(from, 'node_modules', name);
    if (!(folder in packages)) {
      if (from !== '') add(name, from.replace(/\/?node_modules\/(@[^/]+\/)?[^/]+$/, ''));
    } else if (!folders.has(folder) && existsSync(path.join(root, folder))) {
      folders.add(folder);
      const { dependencies, optionalDependencies } = packages[folder];
      for (const needed of Object.keys({ ...dependencies, ...optionalDependencies })) add(needed, folder);
    }
  }
  for (const name of names) add(name, '');
  return folders;
}

export async function stageApplication(settings, folder) {
  const scriptsFolder = path.join(folder, 'main-process');
  mkdirSync(scriptsFolder, { recursive: true });
  const [bundles] = await Promise.all([
    buildMainProcess(scriptsFolder, { sourcemap: false, metafile: true }),
    buildPagesWith(toPageVariables(settings), path.join(folder, 'out')),
  ]);
  for (const [name, content] of Object.entries(toRuntimeConfigs(settings))) {
    writeJson(path.join(scriptsFolder, name), content);
  }
  for (const name of packageFolders([...importedPackages(bundles), SPEECH_ENGINE])) {
    cpSync(path.join(root, name), path.join(folder, name), { recursive: true });
  }
  const { name, productName, version, description, type } = readJson('package.json');
  const manifest = { name, productName, version, description, author: productName, type, main: 'main-process/main.js' };
  writeJson(path.join(folder, 'package.json'), manifest);
  return manifest;
}
