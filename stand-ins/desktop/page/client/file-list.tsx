/*
 * Draws the entries of a folder as rows with an icon, a name, a date and a size, and turns clicks
 * and keys into choices. The list keeps no selection of its own: it works out the new array of
 * paths, hands it to `select`, and marks rows by the `selected` that comes back as a prop. The
 * order of that array matters, because its last path is where the arrow keys and Enter start from.
 */
import { File, FileImage, FileVideo, Folder } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, useRef } from 'react';
import type { FileEntry } from '../chooser-files';
import { extensionOf } from './chosen-paths';

const dateFormat = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' });
const UNITS = ['bytes', 'KB', 'MB', 'GB', 'TB'];
const PICTURES = ['png', 'jpg', 'jpeg', 'gif', 'webp', 'heic'];
const VIDEOS = ['mp4', 'mov', 'webm', 'm4v'];

function sizeLabel(bytes: number): string {
  // Each unit is 1000 times the one before, so a third of the decimal logarithm gives its index:
  // 25,000,000 has the logarithm 7.4, index 2, and becomes "25 MB". Sizes below 1000 skip the
  // logarithm, which is negative infinity for 0. The upper limit keeps huge sizes in TB.
  const power = Math.min(UNITS.length - 1, bytes < 1000 ? 0 : Math.floor(Math.log10(bytes) / 3));
  const amount = bytes / 1000 ** power;
  // One decimal appears only below 10 and never for plain bytes: 1500 gives "1.5 KB", 15,000 gives
  // "15 KB", 7 gives "7 bytes".
  return `${amount.toFixed(power > 0 && amount < 10 ? 1 : 0)} ${UNITS[power]}`;
}

function EntryIcon({ entry }: { entry: FileEntry }) {
  if (entry.isFolder) return <Folder size={16} className="folder-icon" fill="currentColor" />;
  const extension = extensionOf(entry.name);
  if (PICTURES.includes(extension)) return <FileImage size={16} />;
  return VIDEOS.includes(extension) ? <FileVideo size={16} /> : <File size={16} />;
}

interface FileListProps {
  entries: FileEntry[];
  selected: string[];
  /**
   * Decides only the `aria-disabled` mark here, and folders go unmarked whatever it returns. The
   * click and key handlers don't ask it.
   */
  canPick: (entry: FileEntry) => boolean;
  picksMany: boolean;
  select: (paths: string[]) => void;
  /** Called when the person double-clicks an entry or presses Enter. */
  open: (entry: FileEntry) => void;
}

export function FileList({ entries, selected, canPick, picksMany, select, open }: FileListProps) {
  const list = useRef<HTMLDivElement>(null);
  const press = (entry: FileEntry, event: MouseEvent) => {
    const adds = picksMany && (event.metaKey || event.ctrlKey || event.shiftKey);
    // Taking the entry out first lets one array serve both cases. With a and b selected, an adding
    // click on a leaves b, and one on c gives a, b, c, with c last as the new current entry. Shift
    // adds a single entry, not a range.
    const others = adds ? selected.filter((path) => path !== entry.path) : [];
    select(adds && selected.includes(entry.path) ? others : [...others, entry.path]);
  };
  const handleKey = (event: KeyboardEvent) => {
    // Gives -1 when nothing is selected or the last path isn't in this folder. Enter then does
    // nothing and keeps its default, while either arrow key goes to the first entry.
    const current = entries.findIndex(({ path }) => path === selected.at(-1));
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (event.key === 'Enter' && entries[current]) open(entries[current]);
    else if (step) {
      // Stops at both ends: with three entries, ArrowDown on index 2 stays at 2. An empty folder
      // gives 0, where no entry exists, hence the check before `select`.
      const next = Math.max(0, Math.min(entries.length - 1, current + step));
      if (entries[next]) select([entries[next].path]);
      // Rows are the first children of the list, one for each entry in the same order, so an
      // entry's index also finds its element.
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
