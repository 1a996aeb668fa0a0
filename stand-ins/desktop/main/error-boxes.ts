import { desktop } from '../desktop-state';

const waiting = new Set<Promise<void>>();

/** Error boxes that are still open. The real ones block the application; these only keep it from ending. */
export const openErrorBoxes = () => [...waiting];

export function showErrorBox(title: string, content: string): void {
  const box = desktop
    .ask({
      kind: 'message',
      type: 'error',
      id: desktop.nextId(),
      windowId: null,
      title: '',
      message: title,
      detail: content,
      buttons: ['OK'],
      defaultButton: 0,
      cancelButton: 0,
      checkboxLabel: null,
      isChecked: false,
    })
    .then(
      () => {},
      (error: Error) => console.error(error),
    )
    .finally(() => waiting.delete(box));
  waiting.add(box);
}
