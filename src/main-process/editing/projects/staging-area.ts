import { randomUUID } from 'node:crypto';
import { link, lstat, mkdir, rename, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { copyToDisk, flushToDisk } from '../../shell/files/copy-to-disk';
import { assertManagedWritePath } from '../../shell/files/managed-paths';
import { assertAbsolutePath } from '../../shell/ipc/argument-validators';
import { ASSETS_FOLDER_NAME, assertNoOtherBundleKind, isLumarekProjectPath } from '../project-paths';
import { isLumarekTemporaryPath } from '../recovery/owned-paths';
import { removeEmptyBundle, trackProjectSaveStaging, untrackProjectSaveStaging } from './save-staging';

/**
 * Creates a folder. Throws if it is a symbolic link, since a save would write and delete files at the link's target.
 */
async function ensureOwnFolder(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true });
  if (!(await lstat(folder)).isDirectory())
    throw new Error(`"${folder}" is a link. Save the project under another name.`);
}

/** Hidden folder in a project, in which one page collects the files of a save. */
export class StagingArea {
  readonly folder: string;
  readonly assetsFolder: string;

  /** `projectDir` is the real path of the project's folder, without symbolic links. */
  private constructor(
    readonly projectDir: string,
    pageId: number,
  ) {
    this.folder = path.join(projectDir, `.save-staging-${pageId}`);
    this.assetsFolder = path.join(projectDir, ASSETS_FOLDER_NAME);
  }

  /**
   * Returns the staging area of a project, a hidden folder that collects the files of a save. Pages may only save where
   * a dialog, the default folder or an opened project has led them.
   */
  static async locate(projectDir: unknown, pageId: number): Promise<StagingArea> {
    const bundlePath = assertAbsolutePath(projectDir, 'projectDir');
    if (!isLumarekProjectPath(bundlePath)) throw new Error('Project path must end in .lumarek.');
    return new StagingArea(await assertManagedWritePath(bundlePath, 'projectDir'), pageId);
  }

  async prepare(): Promise<void> {
    await assertNoOtherBundleKind(this.projectDir, 'recording');
    await trackProjectSaveStaging(this.folder);
    await ensureOwnFolder(this.folder);
    await ensureOwnFolder(this.assetsFolder);
  }

  async write(fileName: string, content: Uint8Array): Promise<void> {
    const filePath = path.join(this.folder, fileName);
    const temporaryPath = `${filePath}.${randomUUID()}.tmp`;
    await writeFile(temporaryPath, content, { flag: 'wx', flush: true });
    await rename(temporaryPath, filePath);
  }

  async copy(sourcePath: string, fileName: string): Promise<void> {
    const filePath = path.join(this.folder, fileName);
    const copy = () => copyToDisk(sourcePath, filePath);
    if (!isLumarekTemporaryPath(sourcePath)) return copy();
    // Links a temporary file instead of copying it, if both are on the same volume. Temporary files never change.
    await link(sourcePath, filePath).then(() => flushToDisk(filePath), copy);
  }

  async remove(): Promise<void> {
    await rm(this.folder, { recursive: true, force: true });
    await untrackProjectSaveStaging(this.folder);
  }

  /** Cancels a save. A failed first save leaves no empty project behind. */
  async abort(): Promise<void> {
    await this.remove();
    await removeEmptyBundle(this.projectDir);
  }
}
