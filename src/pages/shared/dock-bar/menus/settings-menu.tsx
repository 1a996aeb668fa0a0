/*
 * Switches between two pages that replace each other: the grouped rows, and the choices of one
 * setting. The only state is the label of the open setting. A setting row stores its label there,
 * which brings up its choices, and choosing or going back clears it. An action row leaves the
 * state alone and closes the whole menu through `onClose`. Values and selections are not kept here
 * but come in with `groups` on each render.
 */
import { clsx } from 'clsx';
import { Fragment, useState } from 'react';
import { AlertDot } from '#ui-kit/icons/alert-dot.tsx';
import { CheckIcon } from '../icons/dock-icons';
import { DockMenu } from './dock-menu';
import { HeightFollower } from './height-follower';
import styles from './settings-menu.module.css';

/** A row that opens the choices for a setting. */
export interface SettingRow {
  label: string;
  value: string;
  choices: { label: string; isSelected: boolean; isDisabled?: boolean; choose: () => void }[];
}

/** A row that performs an action and closes the menu. */
export interface ActionRow {
  label: string;
  /** Action of the row. Without it, the row is disabled. */
  act: (() => void) | undefined;
  hasAlert?: boolean;
  /** A button with a cross at the end of the row. Doesn't close the menu. */
  dismissal?: { name: string; dismiss: () => void };
}

/**
 * A group needs at least one row, because the label of its first row is the React key of the
 * group. Labels also serve as row keys, so they must not repeat within a group.
 */
export type SettingsGroup = (SettingRow | ActionRow)[];

const BackArrowIcon = () => (
  <svg aria-hidden width="12" height="12" viewBox="0 0 12 12" className={styles.back}>
    <path d="M5.25 2.25 1.5 6l3.75 3.75M1.75 6h8.75" />
  </svg>
);

function SettingsMenuRow({
  row,
  onOpen,
  onClose,
}: {
  row: SettingRow | ActionRow;
  onOpen: () => void;
  onClose: () => void;
}) {
  if ('choices' in row) {
    return (
      <button type="button" role="menuitem" aria-haspopup="menu" className={styles.row} onClick={onOpen}>
        {row.label}
        <span className={styles.value}>{row.value}</span>
      </button>
    );
  }
  const { label, act, hasAlert, dismissal } = row;
  // Closes the menu even if `act` starts something that takes longer, because nothing is awaited.
  const press = () => {
    act?.();
    onClose();
  };
  return (
    <div className={styles.line}>
      <button type="button" role="menuitem" className={styles.row} disabled={!act} onClick={press}>
        <span className={styles.label}>
          {label}
          {hasAlert && <AlertDot ringColor="var(--surface-overlay)" />}
        </span>
      </button>
      {dismissal && (
        <button
          type="button"
          role="menuitem"
          className={styles.dismiss}
          aria-label={dismissal.name}
          onClick={dismissal.dismiss}
        >
          ×
        </button>
      )}
    </div>
  );
}

/**
 * A choice that is selected but disabled appears unchecked, with neither the check icon nor
 * `aria-checked`, so the page may show no selection at all.
 */
function ChoicePage({ label, choices, onBack }: SettingRow & { onBack: () => void }) {
  return (
    <DockMenu aria-label={label}>
      <button type="button" role="menuitem" className={clsx(styles.row, styles.head)} onClick={onBack}>
        <BackArrowIcon />
        {label}
      </button>
      <hr className={styles.separator} />
      {choices.map((choice) => (
        <button
          key={choice.label}
          type="button"
          role="menuitemradio"
          className={clsx(styles.row, styles.choice)}
          aria-checked={choice.isSelected && !choice.isDisabled}
          disabled={choice.isDisabled}
          onClick={() => {
            choice.choose();
            onBack();
          }}
        >
          {choice.label}
          {choice.isSelected && !choice.isDisabled && <CheckIcon size={16} />}
        </button>
      ))}
    </DockMenu>
  );
}

/** The options menu: a page with groups of rows, and a page with the choices for each setting. */
export function SettingsMenu({ groups, onClose }: { groups: SettingsGroup[]; onClose: () => void }) {
  const [openLabel, setOpenLabel] = useState<string | null>(null);
  // Looks the row up again on each render, so an open page follows changed choices. If no setting
  // has the label any more, the menu falls back to the rows. With two settings of the same label,
  // the first one would open for both.
  const openSetting = groups.flat().find((row): row is SettingRow => 'choices' in row && row.label === openLabel);

  return (
    <HeightFollower>
      {openSetting ? (
        <ChoicePage {...openSetting} onBack={() => setOpenLabel(null)} />
      ) : (
        <DockMenu aria-label="Options">
          {groups.map((rows, index) => (
            <Fragment key={rows[0]!.label}>
              {index > 0 && <hr className={styles.separator} />}
              {rows.map((row) => (
                <SettingsMenuRow key={row.label} row={row} onOpen={() => setOpenLabel(row.label)} onClose={onClose} />
              ))}
            </Fragment>
          ))}
        </DockMenu>
      )}
    </HeightFollower>
  );
}
