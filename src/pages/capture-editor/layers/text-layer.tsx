/*
 * Shows one text layer and lets the user move it, change its width and edit its text in place. The
 * text is painted by LayerRaster, and a transparent-to-layout box over it takes the drag and the
 * double click. The double click stores the layer's id in the view state, which mounts a text
 * field inside the box and empties the painted lines. Typing updates the layer at once, and
 * leaving the field, which Escape also does, clears the id and brings the painted text back.
 */
import { memo, type PointerEvent, useCallback, useEffect, useRef } from 'react';
import type { CaptureTextLayer } from '#contracts/project/capture-manifest';
import { useStore } from '#page-services/store';
import { growRectangle } from '#render-model/base/rounded-rectangle';
import { placeStyle } from '#shared/boxes/place-style.ts';
import { useTypingHistory } from '#ui-kit/fields/use-typing-history.ts';
import { DEFAULT_CAPTURE_TEXT_LAYER } from '../document/capture-defaults';
import { drawTextLayout } from '../drawing/text-drawing';
import { resizeTextLayer, resolveTextDisplay, resolveTextLayerBox, resolveTextLayout } from '../geometry/text-geometry';
import { LayerRaster } from './layer-raster';
import { getLayerAttributes, type LayerProps } from './layer-scope';
import styles from './layers.module.css';
import { useLayerGestures } from './use-layer-gestures';

/**
 * Only the two sides have handles, because a drag changes the width and uses just the horizontal
 * movement.
 */
const widthHandles = [
  { side: 'w', label: 'Resize text width from left' },
  { side: 'e', label: 'Resize text width from right' },
] as const;

/**
 * Text field over a text layer. Laid out at the canvas's natural size and then scaled, so lines break as in exports.
 */
function InlineTextEditor({ scope: { editor, metrics }, layer }: Omit<LayerProps<CaptureTextLayer>, 'selected'>) {
  // The field is uncontrolled: React sets its text once through defaultValue, and typing then
  // flows only from the field to the layer.
  const field = useRef<HTMLTextAreaElement>(null);
  // Keeps the text of the first render. If it followed the layer, each typed character would run
  // the effect below again and throw the caret to the end.
  const firstText = useRef(resolveTextDisplay(layer)).current;
  useTypingHistory(field, layer.text);
  useEffect(() => {
    // Focusing would otherwise scroll the field into view and could shift the page under the user.
    field.current!.focus({ preventScroll: true });
    // Puts the caret behind the last character without selecting anything.
    field.current!.setSelectionRange(firstText.length, firstText.length);
  }, [firstText]);

  // Sizes are in natural pixels, and the scale style shrinks the finished field: a box 400 wide at
  // scaleX 0.5 covers 200 page pixels. The line height has to go into the font shorthand, which
  // would reset a separate value, so a font of 32px with a line height of 40 becomes 32px/40px.
  const layout = resolveTextLayout(layer, metrics);
  return (
    <textarea
      ref={field}
      className={styles.textField}
      style={{
        width: layout.box.width,
        height: layout.box.height,
        padding: `${layout.backgroundPaddingY}px ${layout.backgroundPaddingX}px`,
        font: layout.font.replace('px ', `px/${layout.lineHeight}px `),
        color: layout.color,
        textAlign: layout.textAlign,
        scale: `${metrics.scaleX} ${metrics.scaleY}`,
      }}
      aria-label="Layer text"
      defaultValue={firstText}
      placeholder={DEFAULT_CAPTURE_TEXT_LAYER.text}
      spellCheck={false}
      onChange={({ target }) => editor.updateLayer({ kind: 'text', id: layer.id, partial: { text: target.value } })}
      onKeyDown={({ key, currentTarget, nativeEvent }) =>
        key === 'Escape' && !nativeEvent.isComposing && currentTarget.blur()
      }
      onBlur={() => editor.view.update({ editingTextLayerId: null })}
      onPointerDown={(press) => press.stopPropagation()}
      onDoubleClick={(click) => click.stopPropagation()}
    />
  );
}

export const CaptureTextLayerView = memo(function CaptureTextLayerView(props: LayerProps<CaptureTextLayer>) {
  const { scope, layer, selected } = props;
  const { editor, metrics, interactive } = scope;
  const { shown, startMove, startEdit } = useLayerGestures(scope, 'text', layer);
  // Compares with a single id, so at most one text layer is being edited at a time.
  const isEditing = useStore(editor.view, (view) => view.editingTextLayerId === layer.id);
  // Uses shown, so the lines wrap anew while a width handle is dragged.
  const layout = resolveTextLayout(shown, metrics);
  // Without its lines, the painted text doesn't show through behind the field. The rest of the
  // layout is still handed to the drawing.
  const draw = useCallback(
    (context: CanvasRenderingContext2D) => drawTextLayout(context, isEditing ? { ...layout, lines: [] } : layout),
    [layout, isEditing],
  );

  function startEditingText(): void {
    // Selects this layer alone first, since the outline around the field appears only for a
    // selected layer.
    editor.selectLayerOnCanvas({ kind: 'text', id: layer.id }, false);
    editor.view.update({ editingTextLayerId: layer.id });
  }

  // Starts from the layer at the press, because by.x is the whole distance since then and not the
  // last step.
  const startWidthDrag = (side: 'w' | 'e', press: PointerEvent) =>
    startEdit(press, { anchor: side, resolve: ({ by }) => resizeTextLayer(layer, metrics, side, by.x) });

  const marks = getLayerAttributes('text', layer.id, selected);
  // The box with the field and the outline with the handles share this place, so they can't drift
  // apart during a resize.
  const place = placeStyle(resolveTextLayerBox(shown, metrics));
  return (
    <>
      <LayerRaster metrics={metrics} bounds={growRectangle(layout.box, layout.fontSize / 2)} draw={draw} {...marks} />
      {/* biome-ignore lint/a11y/useSemanticElements: the box is dragged and contains a field; the list of layers has the real buttons */}
      <div
        className={styles.box}
        {...marks}
        style={place}
        role="button"
        aria-label="Text layer"
        tabIndex={-1}
        onPointerDown={startMove}
        onDoubleClick={startEditingText}
      >
        {isEditing && <InlineTextEditor scope={scope} layer={layer} />}
      </div>
      {selected && interactive && (
        <div className={styles.front} style={place} data-outlined="" {...marks}>
          {!isEditing &&
            widthHandles.map(({ side, label }) => (
              <button
                key={side}
                type="button"
                className={styles.widthHandle}
                data-overlay-handle={side}
                aria-label={label}
                tabIndex={-1}
                onPointerDown={(press) => startWidthDrag(side, press)}
              />
            ))}
        </div>
      )}
    </>
  );
});
