import { defineIncoming, everyRole, signature } from './define';

export const projectsIncoming = defineIncoming({
  'get-default-project-path': {
    member: 'getDefaultProjectPath',
    ...everyRole,
    defaults: [undefined, null],
    call: signature<(kind: unknown, exportedFilePath?: string | null) => unknown>(2),
  },
  'save-project-dialog': { member: 'saveProjectDialog', call: signature<() => unknown>() },
  'save-project': { member: 'saveProject', ...everyRole, call: signature<(data: unknown) => unknown>(1) },
  'save-project-asset': { member: 'saveProjectAsset', ...everyRole, call: signature<(data: unknown) => unknown>(1) },
  'project-save:abort': {
    member: 'abortProjectSave',
    ...everyRole,
    call: signature<(projectDir: string) => unknown>(1),
  },
  'open-project-dialog': { member: 'openProjectDialog', call: signature<() => unknown>() },
  'open-project-clip-dialog': { member: 'openProjectClipDialog', call: signature<() => unknown>() },
  'open-project': { member: 'openProject', ...everyRole, call: signature<(projectDir: string) => unknown>(1) },
});
