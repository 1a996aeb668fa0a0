import { randomUUID } from 'node:crypto';
import type { WebContents } from 'electron';
import { onPageEnd } from '../shell/ipc/on-page-end';
import { registerIpc } from '../shell/ipc/register-ipc';

const MAX_WAIT_MS = 60_000;

interface Waiter {
  pageId: number;
  timer: NodeJS.Timeout;
  resolve(token: string): void;
  reject(reason: Error): void;
}

/**
 * Lets only one page's backend client at a time read or refresh the shared session. Requests are answered in order; a
 * page that already has the lock must wait, too.
 */
export class AuthLock {
  /**
   * The page that may refresh the session now. Each lock has a new token, so that a late release can't end the next
   * lock.
   */
  private holder: { pageId: number; token: string } | null = null;
  private queue: Waiter[] = [];

  tryAcquire(pageId: number): string | null {
    return this.holder ? null : this.grant(pageId);
  }

  private grant(pageId: number): string {
    const token = randomUUID();
    this.holder = { pageId, token };
    return token;
  }

  /** Waits until the page may refresh the session. A negative timeout means the maximum. */
  async acquire(pageId: number, timeoutMs: number): Promise<string> {
    const token = this.tryAcquire(pageId);
    if (token) return token;
    if (timeoutMs === 0) throw new Error('Auth lock busy.');
    return new Promise((resolve, reject) => {
      const giveUp = () => {
        this.queue = this.queue.filter((other) => other !== waiter);
        reject(new Error('Auth lock timed out.'));
      };
      const timer = setTimeout(giveUp, timeoutMs < 0 ? MAX_WAIT_MS : Math.min(timeoutMs, MAX_WAIT_MS));
      const waiter = { pageId, timer, resolve, reject };
      this.queue.push(waiter);
    });
  }

  release(pageId: number, token: unknown): void {
    if (this.holder?.pageId !== pageId || this.holder.token !== token) throw new Error('Invalid auth lock owner.');
    this.next();
  }

  /** Ends the right of a closed page to refresh the session, and drops its waiting requests. */
  remove(pageId: number): void {
    const dropped = this.queue.filter((waiter) => waiter.pageId === pageId);
    this.queue = this.queue.filter((waiter) => waiter.pageId !== pageId);
    for (const { timer, reject } of dropped) {
      clearTimeout(timer);
      reject(new Error('Auth renderer closed.'));
    }
    if (this.holder?.pageId === pageId) this.next();
  }

  private next(): void {
    this.holder = null;
    const waiter = this.queue.shift();
    if (!waiter) return;
    clearTimeout(waiter.timer);
    waiter.resolve(this.grant(waiter.pageId));
  }
}

export function registerAuthLock(): void {
  const authLock = new AuthLock();
  const users = new Set<WebContents>();

  /**
   * Releases the lock and drops waiting requests when this page ends. Called at the page's first request for the lock.
   */
  const removeWithItsPage = (page: WebContents) => {
    if (users.has(page)) return;
    users.add(page);
    const pageId = page.id;
    onPageEnd(page, () => {
      users.delete(page);
      authLock.remove(pageId);
    });
  };

  registerIpc('auth:lock-acquire', async ({ sender }, timeoutMs) => {
    if (typeof timeoutMs !== 'number' || !Number.isFinite(timeoutMs)) throw new Error('Invalid auth lock timeout.');
    removeWithItsPage(sender);
    const token = timeoutMs === 0 ? authLock.tryAcquire(sender.id) : await authLock.acquire(sender.id, timeoutMs);
    return token === null ? ({ ok: false, reason: 'busy' } as const) : ({ ok: true, token } as const);
  });
  registerIpc('auth:lock-release', ({ sender }, token) => authLock.release(sender.id, token));
}
