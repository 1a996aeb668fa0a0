/*
 * Lets the person choose files or folders that lie on the desktop's side, or name a file to save.
 * useFolder fetches listings over the connection, and everything else is derived from the listing,
 * the selection, the typed name and the filter at each render. The paths that would be returned
 * are known at all times, and they decide whether the main button works. An empty list passed to
 * choose means cancel.
 */
import { Dialog } from '@base-ui/react/dialog';
import { Folder } from 'lucide-react';
import { type FormEvent, useCallback, useEffect, useRef, useState } from 'react';
import type { FileFilter, OpenDialog, SaveDialog } from '../../desktop-records';
import type { FileEntry, FolderListing } from '../chooser-files';
import type { DesktopConnection } from '../desktop-connection';
import { baseName, canPick, fullNameOf, pathsToOpen, pathToSave } from './chosen-paths';
import { FileList } from './file-list';
import { FolderBar } from './folder-bar';
import { uploadFiles } from './upload-files';

/** Keeps the shown folder, and the functions that open another one. */
function useFolder(connection: DesktopConnection, startPath: string) {
  const [listing, setListing] = useState<FolderListing | null>(null);
  const [problem, setProblem] = useState('');
  // Runs a step that ends in a listing. If it fails, the last listing stays on screen and the
  // message appears beside the buttons; the next success clears it.
  const attempt = useCallback(async (step: () => Promise<FolderListing>) => {
    try {
      setListing(await step());
      setProblem('');
    } catch (error) {
      setProblem((error as Error).message);
    }
  }, []);
  // Kept stable by useCallback because the effect below depends on it. A new function at each
  // render would fetch the start folder again and again, and take the person back to it.
  const show = useCallback(
    (path: string) => void attempt(() => connection.call('listFolder', path)),
    [attempt, connection],
  );
  // Lists the new folder straight after making it, so the chooser moves into it. A refused name
  // lands in the problem text, and the folder on screen stays.
  const makeFolder = (name: string) =>
    void attempt(async () =>
      connection.call('listFolder', await connection.call('makeFolder', listing?.path ?? '', name)),
    );
  useEffect(() => show(startPath), [show, startPath]);
  return { listing, problem, show, makeFolder };
}

/**
 * Gets the sidebar once for each connection. The entry that equals the shown folder's path is
 * marked as current.
 */
function Places(props: { connection: DesktopConnection; current: string | undefined; show: (path: string) => void }) {
  const [places, setPlaces] = useState<{ name: string; path: string }[]>([]);
  useEffect(() => void props.connection.call('usualFolders').then(setPlaces), [props.connection]);
  return (
    <nav className="places">
      {places.map(({ name, path }) => (
        <button
          key={path}
          type="button"
          className="place"
          aria-current={path === props.current}
          onClick={() => props.show(path)}
        >
          <Folder size={14} />
          {name}
        </button>
      ))}
    </nav>
  );
}

function FilterChoice(props: { filters: FileFilter[]; chosen: number; choose: (index: number) => void }) {
  // With one filter or none there is nothing to choose. A single filter still applies, since the
  // index starts at 0.
  if (props.filters.length < 2) return null;
  return (
    <select
      className="field"
      aria-label="Kind of file"
      value={props.chosen}
      onChange={({ target }) => props.choose(Number(target.value))}
    >
      {props.filters.map(({ name }, index) => (
        <option key={name} value={index}>
          {name}
        </option>
      ))}
    </select>
  );
}

/** Uploads files from the computer on which the browser runs. */
function UploadButton({ dialog, choose }: { dialog: OpenDialog; choose: (paths: string[]) => void }) {
  const field = useRef<HTMLInputElement>(null);
  const upload = (files: FileList | null) => {
    // Closing the browser's file picker without a file uploads nothing. After an upload the
    // returned paths go straight to choose, so the dialog is answered without a further click.
    if (files?.length) uploadFiles(files).then(choose, (error: Error) => alert(error.message));
  };
  return (
    <>
      <button type="button" className="button" onClick={() => field.current?.click()}>
        From your computer…
      </button>
      <input
        ref={field}
        type="file"
        hidden
        multiple={dialog.picksMany}
        onChange={({ target }) => upload(target.files)}
      />
    </>
  );
}

interface FileChooserProps {
  dialog: OpenDialog | SaveDialog;
  connection: DesktopConnection;
  /** Called with the chosen paths, or with an empty list to cancel. */
  choose: (paths: string[]) => void;
}

export function FileChooser({ dialog, connection, choose }: FileChooserProps) {
  const isSave = dialog.kind === 'save';
  // The default path may name a file, even one that does not exist yet, because listFolder climbs
  // to the nearest folder. For a save to "/films/Take.mov", where "/films" exists, that folder is
  // shown and "Take.mov" fills the name field.
  const { listing, problem, show, makeFolder } = useFolder(connection, dialog.defaultPath);
  const [selected, setSelected] = useState<string[]>([]);
  const [name, setName] = useState(isSave ? baseName(dialog.defaultPath) : '');
  const [filterIndex, setFilterIndex] = useState(0);

  // Undefined when the dialog has no filters; files of any type then pass and no extension is
  // added.
  const filter = dialog.filters[filterIndex];
  const showsHidden = !isSave && dialog.showsHiddenFiles;
  const entries = (listing?.entries ?? []).filter((entry) => showsHidden || !entry.name.startsWith('.'));
  const fullName = fullNameOf(name, filter);
  // Compares the full name, so typing "Take" with a filter for "mov" already warns about an
  // existing "Take.mov".
  const replaces = isSave && entries.some((entry) => entry.name === fullName);
  // Empty until the listing has arrived, which keeps the main button disabled.
  const paths = !listing ? [] : isSave ? pathToSave(listing, fullName) : pathsToOpen(dialog, filter, listing, selected);

  const select = (next: string[]) => {
    setSelected(next);
    // The last selected path counts. Selecting a folder leaves the typed name alone, while
    // selecting a file copies its name for the save.
    const file = entries.find((entry) => entry.path === next.at(-1) && !entry.isFolder);
    if (isSave && file) setName(file.name);
  };
  const open = (entry: FileEntry) => {
    // A folder is entered rather than chosen, even if the dialog picks folders; those are taken
    // with the main button. Projects are not marked as folders in the listing, so they go the way
    // of files.
    if (entry.isFolder) show(entry.path);
    else if (canPick(dialog, filter, entry)) choose([entry.path]);
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (paths.length > 0) choose(paths);
  };
  const usualLabel = replaces ? 'Replace' : isSave ? 'Save' : 'Open';

  // Focusing the name field selects only the part before the last dot: for "Take.mov" the first
  // four characters, so typing replaces the name and keeps the extension. A problem takes
  // precedence over the note about replacing, as both share one output.
  return (
    <form className="chooser" onSubmit={submit}>
      <header>
        <Dialog.Title>{dialog.title || (isSave ? 'Save' : 'Open')}</Dialog.Title>
        {isSave && (
          <label className="chooser-name">
            Save as
            <input
              className="field"
              data-default
              value={name}
              onChange={({ target }) => setName(target.value)}
              onFocus={({ target }) => target.setSelectionRange(0, target.value.replace(/\.[^.]*$/, '').length)}
            />
          </label>
        )}
      </header>
      <FolderBar listing={listing} show={show} makeFolder={makeFolder} />
      <div className="chooser-body">
        <Places connection={connection} current={listing?.path} show={show} />
        <FileList
          entries={entries}
          selected={selected}
          canPick={(entry) => canPick(dialog, filter, entry)}
          picksMany={!isSave && dialog.picksMany}
          select={select}
          open={open}
        />
      </div>
      <footer>
        {!isSave && dialog.picksFiles && <UploadButton dialog={dialog} choose={choose} />}
        <FilterChoice filters={dialog.filters} chosen={filterIndex} choose={setFilterIndex} />
        <output>{problem || (replaces && `Replaces the "${fullName}" that is here`)}</output>
        <button type="button" className="button" onClick={() => choose([])}>
          Cancel
        </button>
        <button type="submit" className="button primary" disabled={paths.length === 0}>
          {dialog.buttonLabel || usualLabel}
        </button>
      </footer>
    </form>
  );
}
