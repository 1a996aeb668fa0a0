/*
 * Answers the questions that a page sends with a call id. `answerTo` does the work for each kind,
 * and `answerQuestion` sends the result or the error's message back under the same id.
 */
import type { PageQuestion } from '../../bridge/messages';
import { ownMemory, type PageDocument } from '../../bridge/page-connection';
import { desktop } from '../../desktop-state';
import { startDesktopStream } from '../capture/desktop-stream';
import { colorAt } from '../capture/screen-color';
import { clipboard } from '../clipboard';
import { session } from '../session';
import type { WebContents } from './web-contents';

async function answerTo(page: WebContents, document: PageDocument, question: PageQuestion): Promise<unknown> {
  switch (question.kind) {
    case 'permission':
      return session.defaultSession.admits(page, question.name, question.mediaTypes);
    case 'desktop stream': {
      const { streamId, request } = question;
      const stop = await startDesktopStream(request, (jpeg) =>
        document.send(['desktop picture', streamId, ownMemory(jpeg)]),
      );
      // Keeps the stop function under the stream's id, by which the message "end desktop stream"
      // later releases it.
      return document.hold(streamId, stop);
    }
    case 'pick color': {
      const point = await desktop.pickPoint();
      // Without a point there is no colour to read, and the empty value itself becomes the answer.
      return point && colorAt(point);
    }
    case 'read clipboard':
      return clipboard.readText();
    case 'write clipboard':
      return clipboard.writeText(question.text);
  }
}

/** Answers requests that the stand-in for Electron makes in a page by itself. */
export async function answerQuestion(
  page: WebContents,
  document: PageDocument,
  callId: number,
  question: PageQuestion,
): Promise<void> {
  try {
    // The `await` has to stay inside the `try`, so that a rejected answer becomes a "failure"
    // message.
    document.send(['answer', callId, await answerTo(page, document, question)]);
  } catch (error) {
    document.send(['failure', callId, (error as Error).message]);
  }
}
