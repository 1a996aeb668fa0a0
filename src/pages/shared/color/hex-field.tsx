/*
 * Shows a colour as upper-case hex text and lets the user type over it. Unfinished text stays in
 * the field without being reported; once the parent passes back a different colour, the text is
 * replaced by its tidy form.
 */
import type { ReactNode } from 'react';
import { PanelSurface } from '#ui-kit/layout/panel-surface.tsx';
import styles from './color.module.css';
import { isHexColor } from './hsv';
import { useTypedText } from './use-typed-text';

interface HexFieldProps {
  color: string;
  onChange: (color: string) => void;
  name?: string;
  showsHash?: boolean;
  /** Replaces the plain colour swatch. */
  swatch?: ReactNode;
  /** Content at the end of the field. */
  children?: ReactNode;
}

/** Text field for a hex colour. Only reports complete colours of six digits. */
export function HexField({ color, onChange, name = 'Hex color', showsHash = false, swatch, children }: HexFieldProps) {
  const shown = `${showsHash ? '#' : ''}${color.replace('#', '').toUpperCase()}`;
  const [text, setText] = useTypedText(shown);
  return (
    <PanelSurface className={styles.field}>
      {swatch ?? <span className={styles.swatch} style={{ background: color }} />}
      <input
        className={styles.input}
        aria-label={name}
        autoComplete="off"
        spellCheck={false}
        value={text}
        data-holds-typing={text !== shown}
        onChange={({ target }) => {
          setText(target.value);
          // Adds the hash if it is missing and doesn't double one that is there, so 0090ff and
          // #0090ff are both reported as #0090ff.
          const typed = target.value.trim().replace(/^#?/, '#');
          if (isHexColor(typed)) onChange(typed);
        }}
      />
      {children}
    </PanelSurface>
  );
}
