import { readdir, realpath } from 'node:fs/promises';
import path from 'node:path';
import { app } from 'electron';
import type { DashboardProjectEntry } from '#contracts/library/dashboard';
import { appState } from '../../app-state';
import { isLumarekProjectPath } from '../../editing/project-paths';
import { services } from '../../services';
import { getDefaultCaptureRoot } from '../../shell/files/managed-folders';
import { sendToAllWindows } from '../../shell/ipc/register-ipc';
import { getDefaultRecordingRoot, getHomeProjectFolder } from '../default-paths';
import { askVolume, findPresence } from '../presence';
import { keepProjectThumbnails } from './project-thumbnail';
import { readDashboardProject } from './read-project';

const DASHBOARD_PROJECT_CACHE_TTL_MS = 15_000;

interface Scan {
  projects: Promise<DashboardProjectEntry[]>;
  /** When the cached list expires; null while the scan is running. */
  expiresAtMs: number | null;
}

let latestScan: Scan | null = null;

/** Drops the cached list of projects and any running scan, which may have missed the change. */
export function invalidateDashboardProjectsCache(): void {
  latestScan = null;
}

/** Lists the projects again in open libraries, once a disk that was asleep has answered. */
function handleLateAnswer(): void {
  invalidateDashboardProjectsCache();
  sendToAllWindows('dashboard:projects-changed');
}

const askDisk = <Answer>(anyPath: string, question: () => Promise<Answer>) =>
  askVolume(anyPath, question, handleLateAnswer);

async function findBundles(folder: string, levelsBelow: number): Promise<string[]> {
  const entries = (await askDisk(folder, () => readdir(folder, { withFileTypes: true }).catch(() => []))) ?? [];
  const folders = entries.filter((entry) => entry.isDirectory()).map(({ name }) => path.resolve(folder, name));
  const others = levelsBelow > 0 ? folders.filter((each) => !isLumarekProjectPath(each)) : [];
  const deeper = await Promise.all(others.map((each) => findBundles(each, levelsBelow - 1)));
  return [...folders.filter(isLumarekProjectPath), ...deeper.flat()];
}

async function scanForProjects(): Promise<DashboardProjectEntry[]> {
  const captureFolder = appState.preferences.captureFolder ?? getDefaultCaptureRoot();
  const folders = new Set([getDefaultRecordingRoot(), getHomeProjectFolder(), app.getPath('documents'), captureFolder]);
  const found = await Promise.all([...folders].map((folder) => findBundles(folder, 1)));
  const candidates = [...found.flat(), ...services.savedProjects.list().map((saved) => path.resolve(saved))];
  const realPaths = await Promise.all(
    candidates.map(async (each) => (await askDisk(each, () => realpath(each).catch(() => each))) ?? each),
  );
  const distinct = candidates.filter((_, index) => realPaths.indexOf(realPaths[index]!) === index);
  const read = await Promise.all(distinct.map((each) => askDisk(each, () => readDashboardProject(each))));
  const projects = read.filter((project) => project !== null);
  return projects.sort((a, b) => b.updatedAtIso.localeCompare(a.updatedAtIso));
}

/** Deletes thumbnails of deleted projects, since they show content that the user may have wanted to remove. */
async function forgetThumbnailsOfGoneProjects(scan: Scan): Promise<void> {
  const kept = (await scan.projects).map((project) => project.path);
  const missing = services.savedProjects.list().filter((saved) => !kept.includes(path.resolve(saved)));
  // Keeps the thumbnails of projects on a missing disk, which are listed again when the disk is back.
  for (const saved of missing) if ((await findPresence(saved)) !== 'gone') kept.push(path.resolve(saved));
  // Deletes old thumbnails only after the latest scan, because a project that was added or renamed since an earlier one
  // may already have a thumbnail.
  if (latestScan === scan) await keepProjectThumbnails(kept);
}

/** Lists the projects in the default folders and those that were saved or opened, the newest first. */
export async function listDashboardProjects(force: boolean): Promise<DashboardProjectEntry[]> {
  if (latestScan && (latestScan.expiresAtMs === null || (!force && latestScan.expiresAtMs > Date.now()))) {
    return latestScan.projects;
  }
  const scan: Scan = { projects: scanForProjects(), expiresAtMs: null };
  latestScan = scan;
  try {
    const projects = await scan.projects;
    scan.expiresAtMs = Date.now() + DASHBOARD_PROJECT_CACHE_TTL_MS;
    void forgetThumbnailsOfGoneProjects(scan);
    return projects;
  } finally {
    scan.expiresAtMs ??= 0;
  }
}

/** Returns the project at this path, but only if the library knows it, because pages can send any path. */
export async function findKnownProject(projectPath: string): Promise<DashboardProjectEntry | null> {
  const projectDir = path.resolve(projectPath);
  const isListed = async (force: boolean) =>
    (await listDashboardProjects(force)).some((each) => each.path === projectDir);
  const isSaved = services.savedProjects.list().some((saved) => path.resolve(saved) === projectDir);
  return isSaved || (await isListed(false)) || (await isListed(true)) ? readDashboardProject(projectDir) : null;
}
