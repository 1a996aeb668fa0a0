/*
 * Shows who can view a share and lets the user change it. The access controller holds the state
 * and sends the changes, while this component renders its store and forwards input. Closing goes
 * through the controller too, which delays it until running changes have been answered.
 */
import { useEffect, useRef, useState } from 'react';
import type { ShareVisibility } from '#contracts/sharing/share-job';
import type { ShareSummary } from '#contracts/sharing/share-library';
import { useStore } from '#page-services/store';
import { ErrorLine, ViewerList, type ViewerListHandle, VisibilitySwitch } from '#shared/sharing/access-fields.tsx';
import { AppDialog, AppDialogButton } from '#ui-kit/dialogs/app-dialog.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { FieldLabel } from '#ui-kit/fields/field-label.tsx';
import { useLibrary } from '../data/library-context';
import { createAccessController, NEW_VIEWER } from './access-controller';

export function ManageAccessDialog({ share, onClose }: { share: ShareSummary; onClose: () => void }) {
  const { shares } = useLibrary();
  // Created once per mounted dialog, so the typed text and running changes survive renders. Later
  // values of the props don't reach the controller.
  const [access] = useState(() => createAccessController(share, shares, onClose));
  const state = useStore(access.store, (all) => all);
  const { emails, isClosing } = state;
  // Shows the choice at once while changes are running. Afterwards the controller clears it, and
  // the share from the props decides again.
  const visibility = state.chosenVisibility ?? share.visibility;
  // Stays null while the share isn't private, because the viewer list isn't rendered then. The
  // Done button then passes undefined, and `close` has nothing to complete first.
  const viewers = useRef<ViewerListHandle>(null);
  // The function that `open` returns serves as the cleanup. After it, a failed change is reported
  // with an alert, as the dialog can no longer show it.
  useEffect(() => access.open(), [access]);
  function changeVisibility(chosen: ShareVisibility): void {
    // Sends the shown visibility again after an error, because the service may have made the change nevertheless.
    if (chosen !== visibility || state.errors.has('visibility')) access.changeVisibility(chosen);
  }
  // Leaves out the error of a new viewer, which belongs to the address field, and keeps those of
  // the visibility and of removals.
  const changeErrors = [...state.errors].filter(([name]) => name !== NEW_VIEWER).map(([, message]) => message);

  return (
    <AppDialog
      title="Manage access"
      description="Private shares can be viewed by you and people on this list. Removing someone immediately blocks new viewing sessions."
      width={420}
      closeLabel={isClosing ? 'Saving…' : 'Close'}
      onClose={() => access.close()}
      footer={
        <AppDialogButton tone="secondary" onClick={() => access.close(viewers.current?.complete)}>
          {isClosing ? 'Saving…' : 'Done'}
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
              text={state.typedEmail}
              onType={access.typeEmail}
              disabled={state.isChangingViewers}
              onAdd={access.addViewer}
              onRemove={access.removeViewer}
            />
            {emails?.length === 0 && <FieldLabel tone="subtle">No viewer emails yet.</FieldLabel>}
          </FieldGroup>
        )}
        <ErrorLine>{[...new Set([state.listError, ...changeErrors])].filter(Boolean).join(' ')}</ErrorLine>
      </FieldGroup>
    </AppDialog>
  );
}
