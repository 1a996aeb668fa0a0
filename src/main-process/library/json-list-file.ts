import { existsSync, readFileSync } from 'node:fs';
import { hasCorruptCopy, setAsideCorruptFile } from '../shell/files/set-aside-corrupt-file';
import { writeFileAtomicSync } from '../shell/files/write-file-atomic';

interface JsonListOptions<Item> {
  /** Returns the path of the list's file. Called when the file is first used. */
  getFilePath: () => string;
  isItem: (value: unknown) => value is Item;
  /** Message that is logged with the error if the file can't be read. */
  readFailure: string;
}

/** A list stored as a JSON file. It is read once, kept in memory, and written completely after each change. */
export class JsonListFile<Item> {
  private list: readonly Item[] | null = null;
  /** True if the file exists but couldn't be read, so that its content is unknown. */
  private isUnread = false;

  constructor(private readonly options: JsonListOptions<Item>) {}

  get items(): readonly Item[] {
    this.list ??= this.read();
    return this.list;
  }

  /** Whether the file is damaged, or was in an earlier run, so that items may be missing from the list. */
  get hasLostItems(): boolean {
    this.list ??= this.read();
    return this.isUnread || hasCorruptCopy(this.options.getFilePath());
  }

  /** Replaces the whole list and saves it. If writing fails, this throws and the old list stays valid. */
  replace(items: readonly Item[]): void {
    const filePath = this.options.getFilePath();
    // Keeps the unreadable file under another name, so that its content can be recovered by hand.
    if (this.isUnread) setAsideCorruptFile(filePath);
    writeFileAtomicSync(filePath, `${JSON.stringify(items, null, 2)}\n`);
    this.isUnread = false;
    this.list = items;
  }

  private read(): Item[] {
    const { getFilePath, isItem, readFailure } = this.options;
    const filePath = getFilePath();
    if (!existsSync(filePath)) return [];
    try {
      const value: unknown = JSON.parse(readFileSync(filePath, 'utf8'));
      if (!Array.isArray(value)) throw new Error(`"${filePath}" holds no list.`);
      return value.filter(isItem);
    } catch (error) {
      console.error(readFailure, error);
      this.isUnread = true;
      return [];
    }
  }
}
