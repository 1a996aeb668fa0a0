import { messageOf } from '#contracts/base/message-of';

/** The library shows a failure as text, so these requests answer with it and never reject. */
export async function answerAction<Answer>(action: string, work: () => Promise<Answer>) {
  try {
    return await work();
  } catch (error) {
    console.error(`[dashboard] ${action} failed:`, error);
    return { ok: false, error: messageOf(error) } as const;
  }
}
