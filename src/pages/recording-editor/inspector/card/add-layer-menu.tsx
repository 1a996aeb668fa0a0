/*
 * Renders the button that adds a layer to a title card, with a popup for choosing the type. The
 * timeline's menu hook holds the open state and supplies the trigger's ref and the popup's final
 * focus, so both must stay connected to it. A choice goes through `closeThen` to `onAdd`, which
 * leaves the actual edit to the parent. Logo is listed but disabled, and has no handler.
 */
import { Popover } from '@base-ui/react/popover';
import type { FillerLayer } from '#contracts/project/filler-block';
import { SecondaryButton } from '#ui-kit/buttons/secondary-button.tsx';
import { ImageLayerIcon, LogoLayerIcon, TextLayerIcon } from '#ui-kit/icons/layer-icons.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import { AssetMenuItem } from '../../timeline/menus/asset-menu-item';
import menuStyles from '../../timeline/menus/menus.module.css';
import { useAddingMenu } from '../../timeline/menus/use-adding-menu';

export function AddLayerMenu({ onAdd }: { onAdd: (type: FillerLayer['type']) => void }) {
  const { isOpen, setOpen, trigger, finalFocus, closeThen } = useAddingMenu();
  // Runs while rendering, so `closeThen` has to return the click handler and not call `onAdd`
  // itself.
  const adding = (type: FillerLayer['type']) => closeThen(() => onAdd(type));
  // `whiteSpace: 'pre'` keeps both spaces before the plus sign, which HTML would otherwise
  // collapse into one.
  return (
    <Popover.Root open={isOpen} onOpenChange={setOpen}>
      <Popover.Trigger
        ref={trigger}
        render={<SecondaryButton style={{ whiteSpace: 'pre' }} aria-label="Add Block Layer" />}
      >
        {'Add Block Layer  +'}
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Positioner sideOffset={8} style={{ zIndex: stacking.libraryMenu }}>
          <Popover.Popup
            className={menuStyles.assets}
            style={{ width: 'var(--anchor-width)', borderRadius: 'var(--radius-dialog)' }}
            aria-label="Add Block Layer"
            finalFocus={finalFocus}
          >
            <AssetMenuItem icon={<TextLayerIcon />} label="Text" onClick={adding('text')} />
            <AssetMenuItem icon={<ImageLayerIcon />} label="Image" onClick={adding('image')} />
            <AssetMenuItem icon={<LogoLayerIcon />} label="Logo" disabled />
          </Popover.Popup>
        </Popover.Positioner>
      </Popover.Portal>
    </Popover.Root>
  );
}
