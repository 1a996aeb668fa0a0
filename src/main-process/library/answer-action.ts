import { messageOf } from '#contracts/base/message-of';

/** Runs an action and returns its error as text, which the library shows. Never rejects. */
export async function answerAction<Answer>(action: string, work: () => Promise<Answer>) {
  try {
    return await work();
  } catch (error) {
    console.error(`[dashboard] ${action} failed:`, error);
    return { ok: false, error: messageOf(error) } as const;
  }
}
