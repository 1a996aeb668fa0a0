import { desktop } from '../desktop-state';

const waiting = new Set<Promise<void>>();

/** The real box stops the whole application; here the application can end only once the boxes are closed. */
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
