let lastKey: KeyboardEvent | null = null;

export function followKeys(): void {
  const remember = (event: KeyboardEvent) => {
    lastKey = event;
  };
  window.addEventListener('keydown', remember, { capture: true });
}

/** Whether the page called `preventDefault` for the last key. Asked once the page has handled the key. */
export const keptLastKey = () => lastKey?.defaultPrevented ?? false;
