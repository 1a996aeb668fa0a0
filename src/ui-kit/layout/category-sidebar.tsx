/*
 * Shows the categories of an editor as a row of icon buttons, each with a tooltip, and a line
 * below. The selection belongs to the parent: a click only reports an id, and the pressed button
 * changes when the parent passes a new `activeCategory`.
 */
import { Bookmark, Crop, type LucideIcon } from 'lucide-react';
import { BackgroundIcon, LayoutIcon, MouseIcon } from '../icons/editor-icons';
import { Tooltip } from '../menus/tooltip';
import styles from './category-sidebar.module.css';
import { Divider } from './divider';

export type CategoryId = 'background' | 'crop' | 'mouse' | 'layout' | 'presets';

interface Category {
  id: CategoryId;
  label: string;
  icon: LucideIcon;
  disabled?: boolean;
}

/**
 * The order here is the order on the screen.
 */
const categories: readonly Category[] = [
  { id: 'background', label: 'Background', icon: BackgroundIcon },
  { id: 'crop', label: 'Crop', icon: Crop },
  { id: 'mouse', label: 'Mouse', icon: MouseIcon },
  { id: 'layout', label: 'Layout', icon: LayoutIcon },
  { id: 'presets', label: 'Presets', icon: Bookmark },
];

interface CategorySidebarProps {
  /**
   * Any string is accepted. One that matches no visible category leaves all buttons unpressed.
   */
  activeCategory: string;
  /**
   * Also called for a click on the category that is active already.
   */
  onCategoryChange: (id: CategoryId) => void;
  /**
   * Left out entirely, not disabled: excluding "crop" and "presets" leaves Background, Mouse and
   * Layout.
   */
  excludedCategories?: readonly CategoryId[];
}

/** The row of tabs at the top of an editor's left sidebar. */
export function CategorySidebar({ activeCategory, onCategoryChange, excludedCategories = [] }: CategorySidebarProps) {
  return (
    <>
      <nav className={styles.row} aria-label="Categories">
        {categories
          .filter(({ id }) => !excludedCategories.includes(id))
          .map(({ id, label, icon: Icon, disabled }) => (
            <Tooltip key={id} text={label}>
              <button
                type="button"
                className={styles.category}
                aria-label={label}
                aria-pressed={id === activeCategory}
                disabled={disabled}
                onClick={() => onCategoryChange(id)}
              >
                <Icon size={22} />
              </button>
            </Tooltip>
          ))}
      </nav>
      <Divider tone="soft" className={styles.separator} />
    </>
  );
}
