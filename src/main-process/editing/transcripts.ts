import type { TranscriptService } from '../services';

/** No transcription runs yet, so there is none to stop. */
export const transcripts: TranscriptService = {
  async cancelActiveTranscriptJob() {},
  terminateIdleTranscriptWorker() {},
};
