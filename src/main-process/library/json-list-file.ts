import { existsSync, readFileSync } from 'node:fs';
import { setAsideCorruptFile } from '../shell/files/set-aside-corrupt-file';
import { writeFileAtomicSync } from '../shell/files/write-file-atomic';

interface JsonListOptions<Item> {
  /** Asked at the first use. */
  getFilePath: () => string;
  isItem: (value: unknown) => value is Item;
  /** What is logged before the error when the file can't be read. */
  readFailure: string;
}

/** A list in a JSON file of its own: read once, kept in memory, and rewritten whole with each change. */
export class JsonListFile<Item> {
  private list: readonly Item[] | null = null;
  /** The file holds something that could not be read. */
  private isUnread = false;

  constructor(private readonly options: JsonListOptions<Item>) {}

  get items(): readonly Item[] {
    this.list ??= this.read();
    return this.list;
  }

  /** Fails, with the old list still in force, when the file can't be written. */
  replace(items: readonly Item[]): void {
    const filePath = this.options.getFilePath();
    // The next write would destroy what may still be rescued by hand.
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
