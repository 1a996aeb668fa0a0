/*
 * Supplies the shared building blocks of the inspector's settings panels: a frame with header and
 * close button, labelled fields, and rows that lead to other settings. `InspectorPanel` wraps a
 * panel's content and closes through the editor's actions. The fields hold no state of their own:
 * they show the value they are given and report changes through callbacks, so the caller must pass
 * the new value back.
 */
import { ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { type SegmentOption, Switcher } from '#ui-kit/buttons/segmented-control.tsx';
import { YesNoToggle } from '#ui-kit/buttons/yes-no-toggle.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { FieldLabel } from '#ui-kit/fields/field-label.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { PanelHeader, type PanelHeaderProps } from '#ui-kit/layout/panel-header.tsx';
import { PanelColumn } from '#ui-kit/layout/stacks.tsx';
import { getActions } from '../actions/editor-actions';
import type { Editor } from '../editor/editor';
import styles from './inspector-panel.module.css';

/** Properties of each panel. `id` identifies the selected item, whose settings the panel shows. */
export interface PanelProps {
  editor: Editor;
  id: string;
}

/**
 * `onClose` is removed from the header's props because `InspectorPanel` sets it itself, so that
 * its panels close in the same way.
 */
interface InspectorPanelProps extends Omit<PanelHeaderProps, 'onClose'> {
  editor: Editor;
  children: ReactNode;
}

export const SoftDivider = () => <Divider tone="soft" />;

/**
 * Whatever is not `editor` or `children` goes on to the header, for example `title` and
 * `onDelete`. `onClose` stands after the spread, so it would win even over a value that slipped
 * past the types.
 */
export const InspectorPanel = ({ editor, children, ...header }: InspectorPanelProps) => (
  <PanelColumn>
    <PanelHeader {...header} onClose={getActions(editor).closePanel} />
    <SoftDivider />
    {children}
  </PanelColumn>
);

interface ChoiceFieldProps<Value> {
  label: string;
  options: readonly SegmentOption<Value>[];
  value: Value | undefined;
  onChange: (value: Value) => void;
}

/**
 * The label turns subtle only when no option can be chosen: one enabled option out of three keeps
 * it muted. `every` is true for an empty list, so a field without options gets the subtle label
 * too.
 */
export function ChoiceField<Value>({ label, ...choice }: ChoiceFieldProps<Value>) {
  return (
    <FieldGroup label={label} labelTone={choice.options.every(({ disabled }) => disabled) ? 'subtle' : 'muted'}>
      <Switcher {...choice} />
    </FieldGroup>
  );
}

/**
 * The visible label is not tied to the toggle by markup here, so the same text is also passed as
 * `ariaLabel` to give the control its name.
 */
export const SwitchField = ({
  label,
  ...toggle
}: {
  label: string;
  value: boolean;
  onChange: (value: boolean) => void;
}) => (
  <div className={styles.switchField}>
    <FieldLabel tone="muted">{label}</FieldLabel>
    <YesNoToggle {...toggle} ariaLabel={label} size="sm" />
  </div>
);

/**
 * `LinkRow` tells the three thumbnail forms apart by which key is present, so a thumbnail should
 * carry just one of them.
 */
interface LinkRowProps {
  name: string;
  /** Image beside the name, or a pattern or badge in its place. */
  thumbnail: { src: string } | { pattern: 'stripes' | 'checkers' } | { badge: ReactNode };
  onClick: () => void;
}

/** Opens the settings of something that belongs to the selected item, such as an overlay. */
export const LinkRow = ({ name, thumbnail, onClick }: LinkRowProps) => (
  <button type="button" className={styles.linkRow} onClick={onClick}>
    <span
      aria-hidden
      className={styles.thumbnail}
      data-pattern={'pattern' in thumbnail ? thumbnail.pattern : undefined}
    >
      {'src' in thumbnail && <img src={thumbnail.src} alt="" />}
      {'badge' in thumbnail && thumbnail.badge}
    </span>
    <span className={styles.name}>{name}</span>
    <ChevronRight size={14} className={styles.chevron} />
  </button>
);

export const Hint = ({ children }: { children: string }) => <p className={styles.hint}>{children}</p>;
