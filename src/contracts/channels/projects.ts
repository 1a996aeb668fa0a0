/*
 * Declares the calls that choose, save and open projects, which are identified by their directory.
 * It has no pushes, so a page learns the outcome from the return value alone. Assets are saved one
 * at a time by directory and file name, and `project-save:abort` takes the same directory.
 */
import type { ChosenProject, ProjectSaveRequest, SavedProject } from '../editing/project-bundle';
import { defineIncoming, everyRole, signature } from './define';

/**
 * The two `defaults` line up with the two parameters: undefined for the required `kind`, null for
 * `exportedFilePath`. Keep them in step with the parameters. A caller of `save-project` must
 * handle null as a save that didn't happen.
 */
export const projectsIncoming = defineIncoming({
  'get-default-project-path': {
    member: 'getDefaultProjectPath',
    ...everyRole,
    defaults: [undefined, null],
    call: signature<(kind: 'Screenshot' | 'Recording', exportedFilePath?: string | null) => string>(2),
  },
  'save-project-dialog': { member: 'saveProjectDialog', call: signature<() => ChosenProject>() },
  'save-project': {
    member: 'saveProject',
    ...everyRole,
    /** Saves a project. Returns null if somebody else has changed the project and the user keeps that version. */
    call: signature<(save: ProjectSaveRequest) => SavedProject | null>(1),
  },
  'save-project-asset': {
    member: 'saveProjectAsset',
    ...everyRole,
    call: signature<(asset: { projectDir: string; filename: string; data: ArrayBuffer }) => void>(1),
  },
  'project-save:abort': {
    member: 'abortProjectSave',
    ...everyRole,
    call: signature<(projectDir: string) => void>(1),
  },
  'open-project-dialog': { member: 'openProjectDialog', call: signature<() => ChosenProject>() },
  'open-project-clip-dialog': { member: 'openProjectClipDialog', call: signature<() => ChosenProject>() },
  'open-project': {
    member: 'openProject',
    ...everyRole,
    call: signature<(projectDir: string) => { projectJson: string; projectDir: string }>(1),
  },
});
