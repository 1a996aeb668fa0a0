import { ChevronLeft, FolderPlus } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import type { FolderListing } from '../chooser-files';
import { baseName } from './chosen-paths';

interface FolderBarProps {
  listing: FolderListing | null;
  show: (path: string) => void;
  makeFolder: (name: string) => void;
}

/** Shows the folder's path, a button to its parent and one for a new folder. */
export function FolderBar({ listing, show, makeFolder }: FolderBarProps) {
  const [newFolder, setNewFolder] = useState<string | null>(null);
  const handleKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    // Prevents the dialog from taking the keys as its answer: they belong to the name of the new folder.
    event.preventDefault();
    event.stopPropagation();
    setNewFolder(null);
    if (event.key === 'Enter' && newFolder) makeFolder(newFolder);
  };
  return (
    <div className="chooser-path">
      <button
        type="button"
        aria-label="Parent folder"
        disabled={!listing?.parent}
        onClick={() => listing?.parent && show(listing.parent)}
      >
        <ChevronLeft size={16} />
      </button>
      <span>{listing && (baseName(listing.path) || '/')}</span>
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
          onKeyDown={handleKey}
        />
      )}
    </div>
  );
}
