/*
 * Renders the form for creating or updating a share link. Its values live in the caller's `draft`:
 * edits go out through `onChange` and come back as props, while null entries fall back to
 * defaults. Submitting first lets the viewer list complete its input, then passes the resolved
 * values to `onSubmit`.
 */
import { useRef } from 'react';
import type { ShareCommentsMode, ShareVisibility } from '#contracts/sharing/share-job';
import type { AppUiError } from '#page-services/app-ui-error';
import { ErrorLine, ViewerList, type ViewerListHandle, VisibilitySwitch } from '#shared/sharing/access-fields.tsx';
import { PrimaryButton } from '#ui-kit/buttons/primary-button.tsx';
import { Switcher } from '#ui-kit/buttons/segmented-control.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { FieldLabel } from '#ui-kit/fields/field-label.tsx';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import { TextField } from '#ui-kit/fields/text-field.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import type { ShareFormDraft, ShareFormValues } from './share-controller';

/**
 * Checked by the button as well as the field, because `maxLength` restricts typing but not a
 * default title. A default of 130 characters keeps the button disabled until it is shortened.
 */
const MAX_TITLE_LENGTH = 120;
const COMMENTS_OPTIONS = listOptions<ShareCommentsMode>({ enabled: 'Enable', disabled: 'Disable' });

interface ShareFormProps {
  defaultTitle: string;
  /** Null if the existing link's setting is unknown, so that the user has to choose. */
  defaultCommentsMode: ShareFormValues['commentsMode'] | null;
  draft: ShareFormDraft;
  onChange: (changes: Partial<ShareFormDraft>) => void;
  /** Visibility of the existing link, which an update can't change. */
  linkVisibility: ShareVisibility | undefined;
  submitting: boolean;
  error: AppUiError | null;
  onSubmit: (values: ShareFormValues) => void;
}

export function ShareForm({
  defaultTitle,
  defaultCommentsMode,
  draft,
  onChange,
  linkVisibility,
  submitting,
  error,
  onSubmit,
}: ShareFormProps) {
  const { allowedEmails } = draft;
  // For an existing link, the switch shows `linkVisibility` instead. This value may then differ
  // from it, but the controller's `submit` replaces it with the link's visibility when it updates
  // a link.
  const visibility = draft.visibility ?? 'public';
  const viewers = useRef<ViewerListHandle>(null);
  // Only null selects the default. A cleared field is an empty string and stays empty, instead of
  // jumping back to the default title.
  const text = draft.title ?? defaultTitle;
  const commentsMode = draft.commentsMode ?? defaultCommentsMode;
  // Trimmed only for the check and the submission, so spaces can still be typed at the end. A
  // title of only spaces has length 0 and disables the button.
  const title = text.trim();

  function addViewer(email: string): null {
    // Creates a new array, because the current one may belong to the draft constant that all
    // controllers start with.
    onChange({ allowedEmails: [...allowedEmails, email] });
    return null;
  }

  async function submit(): Promise<void> {
    if (!commentsMode) return;
    // The ref is null while no viewer list is rendered, as for a public video or an existing link.
    // Otherwise the list's own result is used, since `allowedEmails` is from the render in which
    // the click happened and lacks addresses added during the wait. An empty result value such as
    // null stops the submission.
    const invited = viewers.current ? await viewers.current.complete() : allowedEmails;
    if (invited) onSubmit({ title, commentsMode, visibility, allowedEmails: [...invited] });
  }

  return (
    <>
      <FieldGroup label="Access" labelTone="subtle">
        <VisibilitySwitch
          value={linkVisibility ?? visibility}
          disabled={submitting || linkVisibility !== undefined}
          onChange={(next) => onChange({ visibility: next })}
        />
        {linkVisibility && <FieldLabel tone="subtle">Updates the existing link.</FieldLabel>}
        {!linkVisibility && visibility === 'private' && (
          <ViewerList
            ref={viewers}
            emails={allowedEmails}
            text={draft.typedEmail}
            onType={(typedEmail) => onChange({ typedEmail })}
            disabled={submitting}
            onAdd={addViewer}
            onRemove={(email) => onChange({ allowedEmails: allowedEmails.filter((each) => each !== email) })}
          />
        )}
      </FieldGroup>
      <FieldGroup label="Comments" labelTone="subtle">
        <Switcher
          options={COMMENTS_OPTIONS}
          value={commentsMode ?? undefined}
          disabled={submitting}
          onChange={(next) => onChange({ commentsMode: next })}
        />
        {!commentsMode && <FieldLabel tone="subtle">Choose whether viewers can comment.</FieldLabel>}
      </FieldGroup>
      <FieldGroup label="Video name" labelTone="subtle">
        <TextField
          aria-label="Video name"
          placeholder="Untitled video"
          maxLength={MAX_TITLE_LENGTH}
          value={text}
          disabled={submitting}
          onChange={({ target }) => onChange({ title: target.value })}
        />
      </FieldGroup>
      <ErrorLine>{error?.detail ?? error?.message}</ErrorLine>
      <Divider tone="soft" />
      <PrimaryButton
        disabled={submitting || !commentsMode || title.length === 0 || title.length > MAX_TITLE_LENGTH}
        onClick={submit}
      >
        Share
      </PrimaryButton>
    </>
  );
}
