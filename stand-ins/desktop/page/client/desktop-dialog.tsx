/*
 * Shows one dialog of the desktop and sends the person's answer back over the connection. The kind
 * of dialog decides which body is drawn, and each body reports through the same answer function.
 * Nothing here closes the dialog: it stays until the component is no longer rendered for it.
 */
import { Dialog } from '@base-ui/react/dialog';
import { type FormEvent, useContext, useRef, useState } from 'react';
import type { DesktopDialog, DialogAnswer, MessageDialog, PageDialog, Rectangle } from '../../desktop-records';
import type { DesktopConnection } from '../desktop-connection';
import { AppIcon } from './app-icon';
import { PopupLayer } from './desktop-menu';
import { FileChooser } from './file-chooser';

interface AnswerProps<Kind> {
  dialog: Kind;
  answer: (answer: DialogAnswer) => void;
}

/**
 * The answer names a button by its index in the dialog's list. The data-default attribute is left
 * out with undefined, because React would write false as the text "false", which the selector for
 * the first focus would still match.
 */
function Message({ dialog, answer }: AnswerProps<MessageDialog>) {
  // The dialog gives only the first value. Later changes stay here until a button sends them.
  const [isChecked, setChecked] = useState(dialog.isChecked);
  return (
    <div className={`message message-${dialog.type}`}>
      <AppIcon size={56} />
      <Dialog.Title className="message-title">{dialog.message || dialog.title}</Dialog.Title>
      {dialog.detail && <Dialog.Description className="message-detail">{dialog.detail}</Dialog.Description>}
      {dialog.checkboxLabel !== null && (
        <label className="message-check">
          <input type="checkbox" checked={isChecked} onChange={() => setChecked(!isChecked)} />
          {dialog.checkboxLabel}
        </label>
      )}
      <div className={`message-buttons${dialog.buttons.length > 2 ? ' stacked' : ''}`}>
        {dialog.buttons.map((label, button) => (
          <button
            key={label}
            type="button"
            className={button === dialog.defaultButton ? 'button primary' : 'button'}
            data-default={button === dialog.defaultButton || undefined}
            onClick={() => answer({ button, isChecked })}
          >
            {label}
          </button>
        ))}
      </div>
    </div>
  );
}

/**
 * A prompt marks its text field with data-default and the other types mark OK, so exactly one
 * element asks for the first focus. An alert has no Cancel button.
 */
function PageQuestion({ dialog, answer }: AnswerProps<PageDialog>) {
  const [text, setText] = useState(dialog.defaultText);
  const accept = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew, which would
    // drop the connection.
    event.preventDefault();
    answer({ accepted: true, text });
  };
  return (
    <form className="message" onSubmit={accept}>
      <AppIcon size={56} />
      <Dialog.Title className="message-title">{dialog.message}</Dialog.Title>
      {dialog.type === 'prompt' && (
        <input className="field" data-default value={text} onChange={({ target }) => setText(target.value)} />
      )}
      <div className="message-buttons">
        {dialog.type !== 'alert' && (
          <button type="button" className="button" onClick={() => answer({ accepted: false })}>
            Cancel
          </button>
        )}
        <button type="submit" className="button primary" data-default={dialog.type !== 'prompt' || undefined}>
          OK
        </button>
      </div>
    </form>
  );
}

/** Returns the answer that Escape gives to a dialog. */
function refusal(dialog: DesktopDialog): DialogAnswer {
  // Each kind has its own form of refusal: the index of the cancel button, a plain no, or an empty
  // list of paths, which is also what Cancel in the file chooser sends.
  if (dialog.kind === 'message') return { button: dialog.cancelButton };
  return dialog.kind === 'page' ? { accepted: false } : { paths: [] };
}

interface DesktopDialogProps {
  dialog: DesktopDialog;
  connection: DesktopConnection;
  /** The window or display on which the dialog is centred. */
  over: Rectangle;
}

export function DesktopDialogView({ dialog, connection, over }: DesktopDialogProps) {
  const layer = useContext(PopupLayer);
  // Lets initialFocus search the popup for the element marked data-default. If there is none, as
  // in a chooser that opens files, true leaves the choice to the dialog library.
  const popup = useRef<HTMLDivElement>(null);
  // Sends the answer to a dialog. The desktop refuses it while something covers the dialog, and the click then has no
  // effect.
  const answer = (given: DialogAnswer) => void connection.call('answerDialog', dialog.id, given).catch(console.warn);
  // The dialog is controlled and open is fixed to true, so Escape only triggers onOpenChange,
  // which sends the refusal. If the desktop refuses that answer, the dialog simply remains. Clicks
  // outside do not count as an answer, and finalFocus is off so that closing does not move the
  // focus.
  return (
    <Dialog.Root open modal="trap-focus" disablePointerDismissal onOpenChange={() => answer(refusal(dialog))}>
      <Dialog.Portal container={layer}>
        <div className="dialog-place" style={{ left: over.x, top: over.y, width: over.width, height: over.height }}>
          <Dialog.Popup
            ref={popup}
            className="dialog"
            initialFocus={() => popup.current?.querySelector<HTMLElement>('[data-default]') ?? true}
            finalFocus={false}
          >
            {dialog.kind === 'message' && <Message dialog={dialog} answer={answer} />}
            {dialog.kind === 'page' && <PageQuestion dialog={dialog} answer={answer} />}
            {(dialog.kind === 'open' || dialog.kind === 'save') && (
              <FileChooser dialog={dialog} connection={connection} choose={(paths) => answer({ paths })} />
            )}
          </Dialog.Popup>
        </div>
      </Dialog.Portal>
    </Dialog.Root>
  );
}
