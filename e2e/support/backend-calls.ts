import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';

/** Waits until the page has received an answer with this text from the backend. */
export async function untilBackendAnswered(page: RemoteWindow, address: string): Promise<void> {
  await until(`"${page.route}" to have called "${address}"`, async () => {
    const calls = `performance.getEntriesByType('resource').filter(({ name }) => name.includes('${address}'))`;
    return (await page.evaluate(`${calls}.length > 0`)) || undefined;
  });
}
