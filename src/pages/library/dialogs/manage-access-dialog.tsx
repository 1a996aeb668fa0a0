import { useEffect, useRef, useState } from 'react';
import type { ShareVisibility } from '#contracts/sharing/share-job';
import { ErrorLine, ViewerList, type ViewerListHandle, VisibilitySwitch } from '#shared/sharing/access-fields.tsx';
import { AppDialog, AppDialogButton } from '#ui-kit/dialogs/app-dialog.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { FieldLabel } from '#ui-kit/fields/field-label.tsx';
import { useLibrary } from '../data/library-context';
import type { LibraryActionResult } from '../data/library-state';
import { useLateClose } from './use-late-close';

interface ManageAccessDialogProps {
  shareId: string;
  initialVisibility: ShareVisibility;
  onClose: () => void;
}

export function ManageAccessDialog({ shareId, initialVisibility, onClose }: ManageAccessDialogProps) {
  const { shares } = useLibrary();
  const [visibility, setVisibility] = useState(initialVisibility);
  /** Email addresses with access, or null while they are loading. */
  const [emails, setEmails] = useState<string[] | null>(null);
  const [typedEmail, setTypedEmail] = useState('');
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const close = useLateClose(onClose);
  const viewers = useRef<ViewerListHandle>(null);

  useEffect(() => {
    let isWanted = true;
    void shares.listViewers(shareId).then((result) => {
      if (!isWanted) return;
      if (result.ok) setEmails(result.data.emails);
      else setError(result.message);
    });
    return () => {
      isWanted = false;
    };
  }, [shares, shareId]);

  async function change(operation: Promise<LibraryActionResult>, showChange: () => void): Promise<void> {
    setBusy(true);
    setError(null);
    const result = await operation;
    setBusy(false);
    if (result.ok) showChange();
    else setError(result.message);
  }

  async function add(email: string): Promise<string | null> {
    setBusy(true);
    const result = await shares.addViewer(shareId, email);
    setBusy(false);
    if (result.ok) setEmails(result.data.emails);
    return result.ok ? null : result.message;
  }

  async function finish(): Promise<void> {
    if ((await viewers.current?.complete()) !== null) close();
  }

  const remove = (email: string) =>
    change(shares.removeViewer(shareId, email), () =>
      setEmails((listed) => (listed ?? []).filter((each) => each !== email)),
    );

  const changeVisibility = (chosen: ShareVisibility) =>
    chosen !== visibility && change(shares.setVisibility(shareId, chosen), () => setVisibility(chosen));

  return (
    <AppDialog
      title="Manage access"
      description="Private shares can be viewed by you and people on this list. Removing someone immediately blocks new viewing sessions."
      width={420}
      onClose={onClose}
      footer={
        <AppDialogButton tone="secondary" onClick={finish}>
          Done
        </AppDialogButton>
      }
    >
      <FieldGroup gap={16}>
        <FieldGroup label="Access">
          <VisibilitySwitch value={visibility} onChange={changeVisibility} />
        </FieldGroup>
        {visibility === 'private' && (
          <FieldGroup label="People with access">
            <ViewerList
              ref={viewers}
              emails={emails ?? []}
              text={typedEmail}
              onType={setTypedEmail}
              disabled={isBusy}
              onAdd={add}
              onRemove={remove}
            />
            {emails?.length === 0 && <FieldLabel tone="subtle">No viewer emails yet.</FieldLabel>}
          </FieldGroup>
        )}
        <ErrorLine>{error}</ErrorLine>
      </FieldGroup>
    </AppDialog>
  );
}
