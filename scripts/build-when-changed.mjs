import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

const root = path.resolve(import.meta.dirname, '..');
const stamps = path.join(root, 'dist/.built');
const lock = path.join(root, 'dist/.building');
const POLL_MS = 50;

function describe(source) {
  const full = path.join(root, source);
  const stats = statSync(full, { throwIfNoEntry: false });
  if (!stats?.isDirectory()) return [`${source} ${stats?.size} ${stats?.mtimeMs}`];
  return readdirSync(full).flatMap((name) => describe(path.join(source, name)));
}

const read = (file) => {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return null;
  }
};

const isAlive = (processId) => {
  try {
    return process.kill(processId, 0);
  } catch {
    return false;
  }
};

/** Takes the lock that allows only one build at a time, unless another running process holds it. */
function takeLock() {
  try {
    writeFileSync(lock, String(process.pid), { flag: 'wx' });
    return true;
  } catch (error) {
    if (error.code !== 'EEXIST') throw error;
    const holder = Number(read(lock));
    if (holder && !isAlive(holder)) rmSync(lock, { force: true });
    return false;
  }
}

/**
 * Allows only one build at a time in this folder. A second build then finds everything up to date, and doesn't disturb
 * running programs.
 */
export async function alone(work) {
  mkdirSync(stamps, { recursive: true });
  while (!takeLock()) await wait(POLL_MS);
  try {
    await work();
  } finally {
    rmSync(lock, { force: true });
  }
}

/** Builds a part of the project if a file that it depends on has changed. */
export async function whenChanged(part, sources, make) {
  const stamp = path.join(stamps, part);
  const current = sources.flatMap(describe).join('\n');
  if (read(stamp) === current) return;
  rmSync(stamp, { force: true });
  await make();
  writeFileSync(`${stamp}.new`, current);
  renameSync(`${stamp}.new`, stamp);
}

/** Marks a part of the project as outdated, so that the next build creates it again. */
export const forget = (part) => rmSync(path.join(stamps, part), { force: true });
