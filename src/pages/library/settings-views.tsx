/*
 * Holds the settings and account views of the library, which place shared panels below the
 * library's own section tabs. In the settings, one state value drives both the tabs and the panel,
 * so a change from either side shows in both. The account view has a single fixed tab, whose
 * selection does nothing.
 */
import { useState } from 'react';
import { useAppPreferences } from '#page-services/preferences/use-app-preferences';
import { AccountPanel } from '#shared/account/account-panel.tsx';
import { getSettingsCategories, type SettingsCategoryId } from '#shared/settings/settings-categories.ts';
import { SettingsPanelContent } from '#shared/settings/settings-panel-content.tsx';
import { LibrarySectionTabs } from './frame/library-section-tabs';
import styles from './settings-views.module.css';

/**
 * Built once when the module loads, since the categories don't depend on any state here.
 */
const CATEGORY_OPTIONS = getSettingsCategories(false).map(({ id, label }) => ({ value: id, label }));
const ACCOUNT_OPTIONS = [{ value: 'account', label: 'Account' }];

export function LibrarySettingsView() {
  const { preferences, updatePreferences } = useAppPreferences();
  // The panel's own category tabs are hidden, so the section tabs above take over their role.
  const [category, setCategory] = useState<SettingsCategoryId>('general');
  return (
    <>
      <LibrarySectionTabs className={styles.tabs} options={CATEGORY_OPTIONS} active={category} onSelect={setCategory} />
      <div className={styles.settings}>
        <SettingsPanelContent
          preferences={preferences}
          updatePreferences={updatePreferences}
          activeCategory={category}
          onActiveCategoryChange={setCategory}
          contentHorizontalPadding={8}
          hideCategoryTabs
        />
      </div>
    </>
  );
}

export function AccountView() {
  // State instead of a ref, because the element exists only after the first commit. Setting it
  // renders again and hands the panel its dialog container, which is null until then.
  const [column, setColumn] = useState<HTMLElement | null>(null);
  return (
    <>
      <LibrarySectionTabs className={styles.tabs} options={ACCOUNT_OPTIONS} active="account" onSelect={() => {}} />
      <div ref={setColumn} className={styles.accountFrame}>
        <div className={styles.account}>
          <AccountPanel dialogContainer={column} />
        </div>
      </div>
    </>
  );
}
