/*
 * Edits the stops and the direction of a linear gradient. The gradient belongs to the caller:
 * every edit is a function from the old state to the new one, passed to `onEdit`, while the
 * selected stop and the open stop picker are local state. Both refer to stops by id, because
 * positions and colours change during editing. The bar draws its handles in the order of the
 * state, whereas the list sorts them by position, so the step numbers can change when one stop is
 * dragged past another.
 */
import { ArrowDown, ArrowLeftRight, Plus, X } from 'lucide-react';
import { type RefObject, useEffect, useRef, useState } from 'react';
import type { GradientStop } from '#contracts/project/background-settings';
import { clamp } from '#render-model/base/numbers';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import type { AnchorRect } from '#ui-kit/dialogs/side-modal.tsx';
import { FieldLabel } from '#ui-kit/fields/field-label.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import styles from './color.module.css';
import { ColorSection } from './color-section';
import {
  addStop,
  changeStop,
  type EditedGradientStop,
  FEWEST_STOPS,
  type GradientState,
  gradientCssOf,
  MOST_STOPS,
  removeStop,
  reverseGradient,
  sortStops,
  turnGradient,
} from './gradient-state';
import { HexField } from './hex-field';
import { hexToChannels } from './hsv';
import { PickerSheet } from './picker-sheet';
import { knobLeft, onArrowKeys, useAreaDrag } from './strip-input';

/**
 * Brightness as the eye weighs it, green most and blue least, for channels from 0 to 1. #0090FF
 * gives 0.587 × 0.565 + 0.114, about 0.45, so it counts as dark and its handle gets a white
 * border.
 */
function isLight(color: string): boolean {
  const [red, green, blue] = hexToChannels(color);
  return 0.299 * red + 0.587 * green + 0.114 * blue > 0.5;
}

interface StopHandleProps {
  stop: EditedGradientStop;
  /**
   * The element whose width stands for 0 to 100 percent. A handle can't measure a drag against its
   * own small box.
   */
  bar: RefObject<HTMLElement | null>;
  isSelected: boolean;
  onSelect: () => void;
  /**
   * Gets whole percentages: a drag to the fraction 0.304 moves the stop to 30.
   */
  onMove: (position: number) => void;
}

function StopHandle({ stop: { color, position }, bar, isSelected, onSelect, onMove }: StopHandleProps) {
  const startDrag = useAreaDrag({ x: position / 100, y: 0 }, ({ x }) => onMove(Math.round(x * 100)));
  return (
    <div
      className={styles.stop}
      style={{
        left: knobLeft(position / 100, 10),
        background: color,
        borderColor: isLight(color) ? '#333333' : '#FFFFFF',
      }}
      data-selected={isSelected ? '' : undefined}
      role="slider"
      tabIndex={0}
      aria-label={`Step ${color.toUpperCase()}`}
      aria-valuenow={position}
      aria-valuemin={0}
      aria-valuemax={100}
      onFocus={onSelect}
      onPointerDown={(press) => {
        // Selects the stop at the press, so that a click without any movement is enough.
        onSelect();
        // The ref is read at the time of the press, since it is still null when the handles are
        // first rendered.
        startDrag(press, bar.current);
      }}
      onKeyDown={onArrowKeys(({ x, y }) => onMove(clamp(position + x - y, 0, 100)))}
    />
  );
}

interface GradientStopRowProps {
  color: string;
  number: number;
  onColorChange: (color: string) => void;
  onOpenPicker: () => void;
  /**
   * Undefined hides the button, which happens when the gradient has no stop to spare.
   */
  onRemove: (() => void) | undefined;
}

function GradientStopRow({ color, number, onColorChange, onOpenPicker, onRemove }: GradientStopRowProps) {
  return (
    <HexField
      name={`Hex color of step ${number}`}
      color={color}
      onChange={onColorChange}
      swatch={
        <button
          type="button"
          className={styles.swatch}
          style={{ background: color }}
          aria-label={`Pick color of step ${number}`}
          onClick={onOpenPicker}
        />
      }
    >
      {onRemove && (
        <IconButton
          aria-label={`Remove step ${number}`}
          className={styles.remove}
          size={28}
          radius={6}
          onClick={onRemove}
        >
          <X size={14} />
        </IconButton>
      )}
    </HexField>
  );
}

interface GradientSectionProps {
  gradient: GradientState;
  /**
   * Takes a function instead of a finished gradient, so that two edits before the next render
   * build on each other and neither is lost.
   */
  onEdit: (edit: (gradient: GradientState) => GradientState) => void;
  /** The sheet that contains this section. The picker of a colour stop opens beside it. */
  sheet: RefObject<HTMLElement | null>;
}

/** Editor for a linear gradient: a bar with its colour stops, and a list of them. */
export function GradientSection({ gradient, onEdit, sheet }: GradientSectionProps) {
  const bar = useRef<HTMLDivElement>(null);
  const [selectedId, setSelectedId] = useState<string | null>(null);
  // Holds the id and not the colour, so the open picker follows edits made elsewhere, such as in
  // the hex field of the same step.
  const [stopPicker, setStopPicker] = useState<{ id: string; anchorRect: AnchorRect } | null>(null);
  // Guards both ways of removing a stop: the buttons in the list and the Backspace key.
  const canRemove = gradient.stops.length > FEWEST_STOPS;

  const change = (id: string, fields: Partial<GradientStop>) => onEdit((state) => changeStop(state, id, fields));
  const remove = (id: string) => {
    // Moves the focus, since the focused element is about to be removed.
    bar.current?.focus();
    onEdit((state) => removeStop(state, id));
    // The removed id must not stay selected, or the next Backspace would aim at a stop that is
    // gone.
    setSelectedId(null);
  };
  const openStopPicker = (id: string) => {
    // The anchor is a line without width or height at the top right corner of the sheet. For a
    // sheet from 100 to 380 pixels, left and right are both 380, so the stop picker opens beside
    // the whole sheet and doesn't cover the list.
    const { top = 0, right = 0 } = sheet.current?.getBoundingClientRect() ?? {};
    setStopPicker({ id, anchorRect: { top, left: right, right, height: 0 } });
  };

  // Has no dependency list on purpose: the listener is replaced after each render and so sees the
  // current selection and number of stops.
  useEffect(() => {
    const removeOnBackspace = (event: KeyboardEvent) => {
      // In a text field, Backspace has to delete characters, so the event passes through
      // untouched.
      const isTyping = event.target instanceof HTMLInputElement || event.target instanceof HTMLTextAreaElement;
      if (event.key !== 'Backspace' || isTyping) return;
      // Hides the key from the editor behind the picker, which would delete its own selection.
      event.stopPropagation();
      // The key is already hidden from the editor at this point, even if no stop is selected or
      // none may be removed.
      if (selectedId && canRemove) remove(selectedId);
    };
    // The capture phase on the window comes before handlers on elements further down. Removing the
    // listener needs the same `true`, or it would stay registered.
    addEventListener('keydown', removeOnBackspace, true);
    return () => removeEventListener('keydown', removeOnBackspace, true);
  });

  return (
    <div className={styles.picker}>
      <div className={styles.heading}>
        <FieldLabel tone="muted">Linear Gradient</FieldLabel>
        <IconButton title="Reverse gradient" size={28} chromeOpacity={0.7} onClick={() => onEdit(reverseGradient)}>
          <ArrowLeftRight size={15} />
        </IconButton>
        <IconButton title="Rotate gradient" size={28} chromeOpacity={0.7} onClick={() => onEdit(turnGradient)}>
          <ArrowDown size={15} style={{ rotate: `${gradient.directionIndex * 45}deg` }} />
        </IconButton>
      </div>
      <div
        ref={bar}
        className={styles.bar}
        style={{ background: gradientCssOf('to right', gradient.stops) }}
        tabIndex={-1}
      >
        {gradient.stops.map((stop) => (
          <StopHandle
            key={stop.id}
            stop={stop}
            bar={bar}
            isSelected={stop.id === selectedId}
            onSelect={() => setSelectedId(stop.id)}
            onMove={(position) => change(stop.id, { position })}
          />
        ))}
      </div>
      <Divider tone="soft" />
      <div className={styles.stops}>
        <div className={styles.heading}>
          <FieldLabel tone="muted">Steps</FieldLabel>
          <IconButton
            title="Add step"
            size={28}
            chromeOpacity={0.7}
            disabled={gradient.stops.length >= MOST_STOPS}
            onClick={() => onEdit(addStop)}
          >
            <Plus size={16} />
          </IconButton>
        </div>
        {sortStops(gradient.stops).map(({ id, color }, index) => (
          <GradientStopRow
            key={id}
            color={color}
            number={index + 1}
            onColorChange={(next) => change(id, { color: next })}
            onOpenPicker={() => openStopPicker(id)}
            onRemove={canRemove ? () => remove(id) : undefined}
          />
        ))}
      </div>
      {stopPicker && (
        <PickerSheet
          title="Step Color"
          anchorRect={stopPicker.anchorRect}
          sideGap={4}
          sideAlignTop
          onClose={() => setStopPicker(null)}
        >
          <ColorSection
            color={gradient.stops.find(({ id }) => id === stopPicker.id)?.color ?? '#FFFFFF'}
            onColorChange={(color) => change(stopPicker.id, { color })}
          />
        </PickerSheet>
      )}
    </div>
  );
}
