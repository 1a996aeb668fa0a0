/*
 * Shows one settings category at a time under a header with tabs, or the third-party notices in
 * place of the General page. The category comes from the caller if given, otherwise from local
 * state, and it selects the page component from a table. The notices are a separate flag that a
 * page raises through its callback and that the back button, Escape or a change of category
 * lowers.
 */
import { Tabs } from '@base-ui/react/tabs';
import { ArrowLeft } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { CaptureSettingsPage } from './capture-settings-page';
import { ExperimentalSettingsPage } from './experimental-settings-page';
import { ExportSettingsPage } from './export-settings-page';
import { GeneralSettingsPage } from './general-settings-page';
import { ThirdPartyNoticesView } from './notices/third-party-notices-view';
import { RecorderSettingsPage } from './recorder-settings-page';
import { APP_SETTINGS_CATEGORIES, type SettingsCategoryId } from './settings-categories';
import { SettingsHeader, useEscape } from './settings-dialog';
import styles from './settings-panel-content.module.css';
import type { SettingsPageProps } from './settings-rows';
import { ShortcutsSettingsPage } from './shortcuts/shortcuts-settings-page';

/**
 * The record type demands a page for each category id, so a new category does not compile until it
 * is added here.
 */
const PAGES: Record<SettingsCategoryId, (props: SettingsPageProps) => ReactNode> = {
  general: GeneralSettingsPage,
  recorder: RecorderSettingsPage,
  capture: CaptureSettingsPage,
  export: ExportSettingsPage,
  shortcuts: ShortcutsSettingsPage,
  experimental: ExperimentalSettingsPage,
};

interface SettingsPanelContentProps extends Omit<SettingsPageProps, 'onOpenThirdPartyNotices'> {
  /**
   * Read only on the first render; later changes have no effect. Defaults to "general".
   */
  initialCategory?: SettingsCategoryId | undefined;
  /** Called by the close button and Escape. Without this callback, the panel has neither. */
  onRequestClose?: () => void;
  /** The open category, if the caller controls it. */
  activeCategory?: SettingsCategoryId;
  /**
   * Replaces the local state update when a tab is chosen. Pass it together with activeCategory,
   * because with only one of the two a click on a tab does not change the visible page.
   */
  onActiveCategoryChange?: (category: SettingsCategoryId) => void;
  /**
   * Hides the whole header, including its close button. The header still appears while the notices
   * are open, since it holds the way back.
   */
  hideCategoryTabs?: boolean;
  contentHorizontalPadding?: number;
}

/** The settings: a header and the scrollable page of one category. Must be placed in a flex column. */
export function SettingsPanelContent(props: SettingsPanelContentProps) {
  const { preferences, updatePreferences, onRequestClose, hideCategoryTabs, contentHorizontalPadding = 24 } = props;
  const [ownCategory, setOwnCategory] = useState(props.initialCategory ?? 'general');
  // The caller's category takes precedence, so the local one has no visible effect while
  // activeCategory is set.
  const category = props.activeCategory ?? ownCategory;
  const [wantsNotices, setWantsNotices] = useState(false);
  // Closes the third-party notices when another category is chosen, because the library shows the category tabs beside
  // them.
  if (wantsNotices && category !== 'general') setWantsNotices(false);
  // Escape takes one step at a time: the first press leaves the notices and the next one closes
  // the panel. The header's close button skips this step and closes the panel directly.
  const closeNotices = () => setWantsNotices(false);
  useEscape(onRequestClose && (wantsNotices ? closeNotices : onRequestClose));

  const Page = PAGES[category];
  // Lists only the regular categories. The experimental page has no tab here and is reached when
  // the caller passes its id.
  const tabs = (
    <Tabs.Root value={category} onValueChange={props.onActiveCategoryChange ?? setOwnCategory}>
      <Tabs.List className={styles.tabs} aria-label="Settings categories" activateOnFocus>
        {APP_SETTINGS_CATEGORIES.map(({ id, label }) => (
          <Tabs.Tab key={id} value={id} className={styles.tab}>
            {label}
          </Tabs.Tab>
        ))}
      </Tabs.List>
    </Tabs.Root>
  );
  const noticesTitle = (
    <>
      <button type="button" className={styles.tab} onClick={closeNotices}>
        <ArrowLeft size={14} />
        General
      </button>
      <h2 className={styles.title}>Third-party notices</h2>
    </>
  );

  return (
    <>
      {(wantsNotices || !hideCategoryTabs) && (
        <SettingsHeader closeLabel="Close settings" onClose={onRequestClose}>
          {wantsNotices ? noticesTitle : tabs}
        </SettingsHeader>
      )}
      {/* The key resets the scroll position when the page changes. */}
      <div
        key={wantsNotices ? 'notices' : category}
        className={styles.body}
        style={{ paddingInline: contentHorizontalPadding }}
      >
        {wantsNotices ? (
          <ThirdPartyNoticesView />
        ) : (
          <Page
            preferences={preferences}
            updatePreferences={updatePreferences}
            onOpenThirdPartyNotices={() => setWantsNotices(true)}
          />
        )}
      </div>
    </>
  );
}
