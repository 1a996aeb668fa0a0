/*
 * Shows the global shortcuts with a choice of their modifier keys, followed by the fixed shortcuts
 * for reference. Only the global style and the restored area tips change preferences; the other
 * rows are read-only. While the hook reports blocked shortcuts, a warning card takes the place of
 * the global rows. Accelerator strings are turned into key symbols just before display, so the
 * lists themselves stay free of symbols.
 */
import { TriangleAlert } from 'lucide-react';
import type { GlobalShortcutStyle } from '#contracts/application/preferences';
import { GLOBAL_SHORTCUTS } from '#contracts/capture/dock';
import { offeredBridge } from '#page-services/page-bridge';
import { useBlockedGlobalShortcuts } from '#page-services/preferences/use-global-shortcut-conflict';
import { Button } from '#ui-kit/buttons/button.tsx';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { SelectRow, SettingsLinkButton, type SettingsPageProps, SettingsRow, SettingsSection } from '../settings-rows';
import { acceleratorToKeyGlyphs } from './key-glyphs';
import { AREA_SELECTION_SHORTCUTS, EDITOR_SHORTCUTS, type ShortcutReferenceItem } from './shortcut-reference';
import styles from './shortcuts-settings-page.module.css';

/**
 * These labels show the same modifiers that the page puts in front of each digit: Option with
 * Shift, or Command with Shift.
 */
const GLOBAL_SHORTCUT_STYLE_OPTIONS = listOptions<GlobalShortcutStyle>({
  option: '⌥ ⇧  Option',
  command: '⌘ ⇧  Command',
});

/**
 * Draws one key cap per string. The strings also serve as React keys, so they must differ within
 * one call.
 */
const ShortcutKeys = ({ keys }: { keys: string[] }) => (
  <span className={styles.keys}>
    {keys.map((glyph) => (
      <kbd key={glyph} className={styles.key}>
        {glyph}
      </kbd>
    ))}
  </span>
);

/**
 * The text for a missing shortcut bypasses the symbol conversion, which would turn it into
 * capitals.
 */
const ShortcutRows = ({ items }: { items: ShortcutReferenceItem[] }) =>
  items.map(({ label, accelerator }) => (
    <SettingsRow key={label} label={label}>
      <ShortcutKeys keys={accelerator ? acceleratorToKeyGlyphs(accelerator) : ['Not assigned']} />
    </SettingsRow>
  ));

/**
 * The explanation depends on the chosen style, not on the blocked keys: with Command the shortcuts
 * fire alongside those of macOS, while with Option they do not arrive at all.
 */
function ShortcutConflictCard(props: { style: GlobalShortcutStyle; blocked: string[]; onRecheck: () => void }) {
  // Does nothing if the bridge does not offer this call, and a failure is ignored, so the card
  // simply stays open.
  const openSettings = () =>
    void offeredBridge()
      .openKeyboardShortcutSettings?.()
      .catch(() => {});
  // Each blocked shortcut is joined into a single key cap, so "Command+Shift+3" appears as ⌘⇧3
  // rather than as three caps. This also keeps the React keys distinct, since the shortcuts share
  // their modifiers.
  return (
    <div className={styles.card}>
      <h3 className={styles.title}>
        <TriangleAlert size={16} className={styles.warning} />
        macOS is using these shortcuts
      </h3>
      <Divider tone="soft" />
      <ShortcutKeys keys={props.blocked.map((accelerator) => acceleratorToKeyGlyphs(accelerator).join(''))} />
      {props.style === 'command' ? (
        <p className={styles.message}>
          These keys still work, but they also trigger macOS Screenshots, so pressing them fires both actions at once.
          Turn the Screenshot shortcuts off under <strong>Keyboard Shortcuts → Screenshots</strong> to use them only
          here.
        </p>
      ) : (
        <p className={styles.message}>
          Another app or macOS has claimed these global shortcuts, so Lumarek cannot receive them. Quit or reassign the
          conflicting shortcut, then choose Recheck.
        </p>
      )}
      <div className={styles.buttons}>
        <Button onClick={openSettings}>Open Keyboard Settings</Button>
        <Button tone="secondary" onClick={props.onRecheck}>
          Recheck
        </Button>
      </div>
    </div>
  );
}

export function ShortcutsSettingsPage({ preferences, updatePreferences }: SettingsPageProps) {
  const { blocked, recheck, forget } = useBlockedGlobalShortcuts();
  const style = preferences.globalShortcutStyle;
  // Combined with the digit of each global shortcut. For the digit 3, the command style gives
  // "Command+Shift+3", shown as ⌘ ⇧ 3, and the option style gives "Alt+Shift+3", shown as ⌥ ⇧ 3.
  const modifiers = style === 'command' ? 'Command+Shift' : 'Alt+Shift';
  const chooseStyle = (globalShortcutStyle: GlobalShortcutStyle) => {
    // Hides the warning, since only shortcuts with Command conflict with the system's screenshot shortcuts.
    if (globalShortcutStyle === 'option') forget();
    updatePreferences({ globalShortcutStyle });
  };

  // The row for restoring the area selection tips appears only after they were dismissed.
  // Restoring them sets that preference to false, which removes the row again once the new
  // preferences arrive.
  return (
    <>
      <SettingsSection title="Global">
        <SelectRow
          label="Trigger keys"
          description="Choose the keys used to start recording or capture"
          options={GLOBAL_SHORTCUT_STYLE_OPTIONS}
          value={style}
          onChange={chooseStyle}
        />
        {blocked.length > 0 ? (
          <ShortcutConflictCard style={style} blocked={blocked} onRecheck={recheck} />
        ) : (
          <ShortcutRows
            items={Object.values(GLOBAL_SHORTCUTS).map(({ digit, label }) => ({
              label,
              accelerator: `${modifiers}+${digit}`,
            }))}
          />
        )}
      </SettingsSection>
      <SettingsSection title="Area selection">
        <ShortcutRows items={AREA_SELECTION_SHORTCUTS} />
        {preferences.areaSelectionShortcutsDismissed && (
          <SettingsRow
            label="Area selection shortcut tips"
            description="Show the shortcut guide while selecting an area"
          >
            <SettingsLinkButton onClick={() => updatePreferences({ areaSelectionShortcutsDismissed: false })}>
              Restore
            </SettingsLinkButton>
          </SettingsRow>
        )}
      </SettingsSection>
      {Object.entries(EDITOR_SHORTCUTS).map(([title, items]) => (
        <SettingsSection key={title} title={title}>
          <ShortcutRows items={items} />
        </SettingsSection>
      ))}
    </>
  );
}
