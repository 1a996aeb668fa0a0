import { Dialog } from '@base-ui/react/dialog';
import { ChevronLeft, File, FileImage, FileVideo, Folder, FolderPlus } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, useCallback, useEffect, useRef, useState } from 'react';
import type { FileFilter, OpenDialog, SaveDialog } from '../../desktop-records';
import type { FileEntry, FolderListing } from '../chooser-files';
import type { DesktopConnection } from '../desktop-connection';

const dateFormat = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' });

function sizeLabel(bytes: number): string {
  const units = ['bytes', 'KB', 'MB', 'GB', 'TB'];
  const power = Math.min(units.length - 1, bytes < 1000 ? 0 : Math.floor(Math.log10(bytes) / 3));
  const amount = bytes / 1000 ** power;
  return `${amount.toFixed(power > 0 && amount < 10 ? 1 : 0)} ${units[power]}`;
}

const baseName = (filePath: string) => filePath.slice(filePath.lastIndexOf('/') + 1);
const extensionOf = (name: string) => name.slice(name.lastIndexOf('.') + 1).toLowerCase();

const passes = (filter: FileFilter | undefined, { name }: FileEntry) =>
  !filter || filter.extensions.includes('*') || filter.extensions.some((each) => each === extensionOf(name));

function EntryIcon({ entry }: { entry: FileEntry }) {
  if (entry.isFolder) return <Folder size={16} className="folder-icon" fill="currentColor" />;
  const kind = extensionOf(entry.name);
  if (['png', 'jpg', 'jpeg', 'gif', 'webp', 'heic'].includes(kind)) return <FileImage size={16} />;
  return ['mp4', 'mov', 'webm', 'm4v'].includes(kind) ? <FileVideo size={16} /> : <File size={16} />;
}

/** The folder on show, and the way to another one. */
function useFolder(connection: DesktopConnection, startPath: string) {
  const [listing, setListing] = useState<FolderListing | null>(null);
  const [problem, setProblem] = useState('');
  const show = useCallback(
    async (path: string) => {
      try {
        setListing(await connection.call('listFolder', path));
        setProblem('');
      } catch (error) {
        setProblem((error as Error).message);
      }
    },
    [connection],
  );
  useEffect(() => void show(startPath), [show, startPath]);
  return { listing, problem, show, setProblem };
}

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

interface EntriesProps {
  entries: FileEntry[];
  selected: string[];
  canPick: (entry: FileEntry) => boolean;
  picksMany: boolean;
  select: (paths: string[]) => void;
  /** A double click or Enter. */
  open: (entry: FileEntry) => void;
}

function Entries({ entries, selected, canPick, picksMany, select, open }: EntriesProps) {
  const list = useRef<HTMLDivElement>(null);
  const press = (entry: FileEntry, event: MouseEvent) => {
    const adds = picksMany && (event.metaKey || event.ctrlKey || event.shiftKey);
    const others = adds ? selected.filter((path) => path !== entry.path) : [];
    select(adds && selected.includes(entry.path) ? others : [...others, entry.path]);
  };
  const handleKey = (event: KeyboardEvent) => {
    const current = entries.findIndex(({ path }) => path === selected.at(-1));
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (event.key === 'Enter' && entries[current]) open(entries[current]);
    else if (step) {
      const next = Math.max(0, Math.min(entries.length - 1, current + step));
      if (entries[next]) select([entries[next].path]);
      list.current?.children[next]?.scrollIntoView({ block: 'nearest' });
    } else return;
    event.preventDefault();
  };
  return (
    <div ref={list} className="entries" role="listbox" data-default tabIndex={0} onKeyDown={handleKey}>
      {entries.map((entry) => (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the list has the focus and moves through its options.
        <div
          key={entry.path}
          role="option"
          tabIndex={-1}
          className="entry"
          aria-selected={selected.includes(entry.path)}
          aria-disabled={!canPick(entry) && !entry.isFolder}
          onClick={(event) => press(entry, event)}
          onDoubleClick={() => open(entry)}
        >
          <EntryIcon entry={entry} />
          <span className="entry-name">{entry.name}</span>
          <span className="entry-date">{dateFormat.format(entry.modifiedMs)}</span>
          <span className="entry-size">{entry.isFolder ? '' : sizeLabel(entry.bytes)}</span>
        </div>
      ))}
      {entries.length === 0 && <p className="entries-empty">Nothing here</p>}
    </div>
  );
}

interface FileChooserProps {
  dialog: OpenDialog | SaveDialog;
  connection: DesktopConnection;
  /** No path cancels. */
  choose: (paths: string[]) => void;
}

export function FileChooser({ dialog, connection, choose }: FileChooserProps) {
  const isSave = dialog.kind === 'save';
  const { listing, problem, show, setProblem } = useFolder(connection, dialog.defaultPath);
  const [selected, setSelected] = useState<string[]>([]);
  const [name, setName] = useState(isSave ? baseName(dialog.defaultPath) : '');
  const [filterIndex, setFilterIndex] = useState(0);
  const [newFolder, setNewFolder] = useState<string | null>(null);
  const filter = dialog.filters[filterIndex];

  const canPick = (entry: FileEntry) =>
    entry.isFolder ? !isSave && dialog.picksFolders : isSave || (dialog.picksFiles && passes(filter, entry));
  const entries = (listing?.entries ?? []).filter(
    (entry) => (!isSave && dialog.showsHiddenFiles) || !entry.name.startsWith('.'),
  );
  const enter = (path: string) => {
    setSelected([]);
    void show(path);
  };

  const extension = filter?.extensions.find((each) => each !== '*');
  const fullName = extension && name !== '' && !name.includes('.') ? `${name}.${extension}` : name;
  const replaces = isSave && entries.some((entry) => entry.name === fullName);
  const picked = isSave
    ? [listing && fullName !== '' && !fullName.includes('/') ? `${listing.path}/${fullName}`.replace('//', '/') : '']
    : selected.filter((path) => entries.some((entry) => entry.path === path && canPick(entry)));
  const paths = !isSave && picked.length === 0 && dialog.picksFolders && listing ? [listing.path] : picked;
  const isReady = paths.length > 0 && paths[0] !== '';

  const select = (next: string[]) => {
    setSelected(next);
    const file = entries.find((entry) => entry.path === next.at(-1) && !entry.isFolder);
    if (isSave && file) setName(file.name);
  };
  const open = (entry: FileEntry) => {
    if (entry.isFolder) enter(entry.path);
    else if (canPick(entry)) choose([entry.path]);
  };
  const addFolder = async (folderName: string) => {
    setNewFolder(null);
    if (folderName === '' || !listing) return;
    try {
      enter(await connection.call('makeFolder', listing.path, folderName));
    } catch (error) {
      setProblem((error as Error).message);
    }
  };

  return (
    <form
      className="chooser"
      onSubmit={(event) => {
        event.preventDefault();
        if (isReady) choose(paths);
      }}
    >
      <header>
        <Dialog.Title>{dialog.title || (isSave ? 'Save' : 'Open')}</Dialog.Title>
        {isSave && (
          <label className="chooser-name">
            Save as
            <input className="field" data-default value={name} onChange={({ target }) => setName(target.value)} />
          </label>
        )}
      </header>
      <div className="chooser-path">
        <button
          type="button"
          aria-label="Parent folder"
          disabled={!listing?.parent}
          onClick={() => listing?.parent && enter(listing.parent)}
        >
          <ChevronLeft size={16} />
        </button>
        <span title={listing?.path}>{listing && (baseName(listing.path) || '/')}</span>
        <small>{listing?.path}</small>
        {newFolder === null ? (
          <button type="button" aria-label="New folder" onClick={() => setNewFolder('New folder')}>
            <FolderPlus size={16} />
          </button>
        ) : (
          <input
            className="field"
            ref={(field) => field?.focus()}
            aria-label="Name of the new folder"
            value={newFolder}
            onChange={({ target }) => setNewFolder(target.value)}
            onBlur={() => setNewFolder(null)}
            onKeyDown={(event) => {
              if (event.key !== 'Enter' && event.key !== 'Escape') return;
              event.preventDefault();
              event.stopPropagation();
              void addFolder(event.key === 'Enter' ? newFolder : '');
            }}
          />
        )}
      </div>
      <div className="chooser-body">
        <Places connection={connection} current={listing?.path} show={enter} />
        <Entries
          entries={entries}
          selected={selected}
          canPick={canPick}
          picksMany={!isSave && dialog.picksMany}
          select={select}
          open={open}
        />
      </div>
      <footer>
        {dialog.filters.length > 1 && (
          <select
            className="field"
            aria-label="Kind of file"
            value={filterIndex}
            onChange={({ target }) => setFilterIndex(Number(target.value))}
          >
            {dialog.filters.map((each, index) => (
              <option key={each.name} value={index}>
                {each.name}
              </option>
            ))}
          </select>
        )}
        <output>{problem || (replaces && `Replaces the "${fullName}" that is here`)}</output>
        <button type="button" className="button" onClick={() => choose([])}>
          Cancel
        </button>
        <button type="submit" className="button primary" disabled={!isReady}>
          {dialog.buttonLabel || (replaces ? 'Replace' : isSave ? 'Save' : 'Open')}
        </button>
      </footer>
    </form>
  );
}
