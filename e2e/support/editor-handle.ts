/**
 * An expression that gives the properties of a recording editor's root, `{ editor, session }`. It is for benchmarks,
 * which need states that would take a person minutes;
 * scenarios only read through it, and act by mouse and keys.
 */
export const EDITOR_ROOT = `(() => {
  const shell = document.querySelector('[data-opening-media]');
  let fiber = shell[Object.keys(shell).find((key) => key.startsWith('__reactFiber'))];
  while (!fiber.memoizedProps?.session) fiber = fiber.return;
  return fiber.memoizedProps;
})()`;
