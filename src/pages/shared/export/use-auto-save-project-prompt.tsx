import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import type { AppPreferences } from '#contracts/application/preferences';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { formatHomeRelativePath } from '#page-services/media/format-home-relative-path';
import { loadAppPreferences, updateAppPreferences } from '#page-services/preferences/preferences-store';
import { AppDialog, AppDialogButton } from '#ui-kit/dialogs/app-dialog.tsx';
import { stacking } from '#ui-kit/stacking.ts';

interface Question {
  folderLabel: string;
  answer: (enabled: boolean) => void;
}

interface AutoSaveProjectPrompt {
  /** Resolves with whether to save a project after an export. Asks the user the first time. */
  resolveAutoSaveAfterExport: () => Promise<boolean>;
  /** The dialog that asks the user. Must be rendered by the caller. */
  autoSaveProjectPrompt: ReactNode;
}

/** Stores the user's answer. If this fails, the next export asks again. */
const storeAnswer = (patch: Partial<AppPreferences>) => updateAppPreferences(patch).catch(() => {});

async function decideAutoSave(ask: (folderLabel: string) => Promise<boolean>): Promise<boolean> {
  const preferences = await loadAppPreferences().catch(() => null);
  if (!preferences) return false;
  if (preferences.autoSaveProjectPromptSeen) return preferences.autoSaveProjectAfterExport;
  if (preferences.autoSaveProjectAfterExport) {
    await storeAnswer({ autoSaveProjectPromptSeen: true });
    return true;
  }
  trackEvent('auto_save_project_prompt_shown');
  const enabled = await ask(formatHomeRelativePath(preferences.recordingProjectFolder || '~/Lumarek'));
  trackEvent('auto_save_project_prompt_answered', { enabled });
  await storeAnswer({ autoSaveProjectPromptSeen: true, ...(enabled && { autoSaveProjectAfterExport: true }) });
  return enabled;
}

export function useAutoSaveProjectPrompt(): AutoSaveProjectPrompt {
  const [question, setQuestion] = useState<Question | null>(null);
  const pendingAnswer = useRef<Question['answer']>(undefined);
  useEffect(() => () => pendingAnswer.current?.(false), []);

  const resolveAutoSaveAfterExport = useCallback(
    () =>
      decideAutoSave((folderLabel) =>
        new Promise<boolean>((answer) => {
          pendingAnswer.current = answer;
          setQuestion({ folderLabel, answer });
        }).finally(() => setQuestion(null)),
      ),
    [],
  );

  return {
    resolveAutoSaveAfterExport,
    autoSaveProjectPrompt: question && (
      <AppDialog
        isAlert
        title="Also save an editable project?"
        description={`Lumarek can save an editable project file to ${question.folderLabel} alongside every export.`}
        detail="Change this anytime in Settings → Export."
        zIndex={stacking.autoSaveQuestion}
        footer={
          <>
            <AppDialogButton tone="secondary" onClick={() => question.answer(false)}>
              No thanks
            </AppDialogButton>
            <AppDialogButton onClick={() => question.answer(true)}>Always save</AppDialogButton>
          </>
        }
      />
    ),
  };
}
