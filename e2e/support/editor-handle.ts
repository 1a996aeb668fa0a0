/**
 * An expression that returns the recording editor's `{ editor, session }`. Benchmarks use it to create states that
 * would take a person minutes; scenarios only read through it.
 */
export const EDITOR_ROOT = `(() => {
  const shell = document.querySelector('[data-opening-media]');
  let fiber = shell[Object.keys(shell).find((key) => key.startsWith('__reactFiber'))];
  while (!fiber.memoizedProps?.session) fiber = fiber.return;
  return fiber.memoizedProps;
})()`;
