/*
 * Keeps the chosen theme source and tells listeners when a new source switches between dark and
 * light colours.
 */
import { EventEmitter } from 'node:events';
import type { NativeTheme } from 'electron';

type NativeThemePart = Pick<NativeTheme, 'themeSource' | 'shouldUseDarkColors' | 'shouldUseHighContrastColors'>;

class DesktopTheme extends EventEmitter implements NativeThemePart {
  private source: NativeTheme['themeSource'] = 'system';
  readonly shouldUseHighContrastColors = false;

  get themeSource(): NativeTheme['themeSource'] {
    return this.source;
  }
  set themeSource(source: NativeTheme['themeSource']) {
    const wasDark = this.shouldUseDarkColors;
    this.source = source;
    // Changing from 'system' to 'dark' emits nothing, because both are dark here; changing from
    // either to 'light' does.
    if (wasDark !== this.shouldUseDarkColors) this.emit('updated');
  }
  /** The desktop itself is dark. */
  get shouldUseDarkColors(): boolean {
    return this.source !== 'light';
  }
}

export const nativeTheme = new DesktopTheme();
