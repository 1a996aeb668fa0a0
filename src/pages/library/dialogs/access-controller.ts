import type { ShareVisibility } from '#contracts/sharing/share-job';
import type { ShareSummary } from '#contracts/sharing/share-library';
import { createStore } from '#page-services/store';
import type { Library } from '../data/library';
import type { LibraryActionResult } from '../data/library-state';

interface AccessState {
  /** The visibility that was chosen last, or null if no change is running. */
  chosenVisibility: ShareVisibility | null;
  /** Email addresses with access, or null while they are loading. */
  emails: readonly string[] | null;
  /** Text of the field for a new email address. */
  typedEmail: string;
  isChangingViewers: boolean;
  listError: string | null;
  /** Errors by what couldn't be changed. Only a new attempt at the same change removes its error. */
  errors: ReadonlyMap<string, string>;
  /** Whether the dialog closes once all changes have succeeded. */
  isClosing: boolean;
}

/** Name of the error of a new viewer, which the field for the address shows. */
export const NEW_VIEWER = 'new viewer';

/**
 * Controls who can view a share. Its dialog closes only when the service has answered all changes, since a link could
 * stay public without the user's knowledge.
 */
export function createAccessController(share: ShareSummary, shares: Library['shares'], closeDialog: () => void) {
  const store = createStore<AccessState>({
    chosenVisibility: null,
    emails: null,
    typedEmail: '',
    isChangingViewers: false,
    listError: null,
    errors: new Map(),
    isClosing: false,
  });
  let runningCount = 0;
  let isOpen = false;

  function setError(name: string, message: string | null): void {
    const errors = new Map(store.getState().errors);
    errors.delete(name);
    if (message !== null) errors.set(name, message);
    store.update({ errors });
  }

  function finishChanges(): void {
    const { errors, isClosing } = store.getState();
    const [error] = errors.values();
    store.update({ chosenVisibility: null, isClosing: false });
    if (error && !isOpen) alert(`Couldn't change who can view "${share.title}". ${error}`);
    if (!error && isOpen && isClosing) closeDialog();
  }

  /** Waits for a change. Returns an error message, or null after a success. */
  async function run<Given>(
    name: string,
    change: Promise<LibraryActionResult<Given>>,
    showChange: (given: Given) => void = () => {},
  ): Promise<string | null> {
    setError(name, null);
    runningCount++;
    const result = await change;
    runningCount--;
    const error = result.ok ? null : result.message;
    if (result.ok) showChange(result);
    setError(name, error);
    if (runningCount === 0) finishChanges();
    return error;
  }

  async function changeViewers(change: Promise<string | null>): Promise<string | null> {
    store.update({ isChangingViewers: true });
    const error = await change;
    store.update({ isChangingViewers: false });
    return error;
  }

  return {
    store,

    /** Loads the viewers for the open dialog. Returns a function for its end. Running changes continue. */
    open(): () => void {
      isOpen = true;
      void shares.listViewers(share.id).then((result) => {
        if (!result.ok) store.update({ listError: result.message });
        // Ignores a list that arrives after a viewer was added, because it may lack the new one.
        else if (store.getState().emails === null) store.update({ emails: result.data.emails });
      });
      return () => {
        isOpen = false;
      };
    },

    changeVisibility(visibility: ShareVisibility): void {
      store.update({ chosenVisibility: visibility });
      void run('visibility', shares.setVisibility(share.id, visibility));
    },

    typeEmail(typedEmail: string): void {
      store.update({ typedEmail });
      setError(NEW_VIEWER, null);
    },

    addViewer: (email: string) =>
      changeViewers(
        run(NEW_VIEWER, shares.addViewer(share.id, email), ({ data }) => store.update({ emails: data.emails })),
      ),

    removeViewer: (email: string) =>
      changeViewers(
        run(email, shares.removeViewer(share.id, email), () =>
          store.update({ emails: (store.getState().emails ?? []).filter((each) => each !== email) }),
        ),
      ),

    /**
     * Closes the dialog once all changes have succeeded, or at once if none is running. A second call doesn't wait,
     * since the connection may be dead. `complete` returns null if the user has to correct something first.
     */
    async close(complete: () => unknown = () => {}): Promise<void> {
      if (store.getState().isClosing) return closeDialog();
      store.update({ isClosing: true });
      if ((await complete()) === null) store.update({ isClosing: false });
      else if (store.getState().isClosing && runningCount === 0) closeDialog();
    },
  };
}
