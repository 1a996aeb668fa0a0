import { Pipette } from 'lucide-react';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { isHexColor } from './hsv';

type EyeDropperClass = new () => { open(): Promise<{ sRGBHex: string }> };

interface EyedropperButtonProps {
  onPick: (hex: string) => void;
  /** Whether the button is part of another control and therefore smaller. */
  embedded?: boolean;
}

/** Button to pick a colour from anywhere on the screen. Hidden if the browser doesn't support this. */
export function EyedropperButton({ onPick, embedded = false }: EyedropperButtonProps) {
  const { EyeDropper } = globalThis as { EyeDropper?: EyeDropperClass };
  if (!EyeDropper) return null;
  const pick = async () => {
    // Ignores the error that the eyedropper throws when the user presses Escape.
    const picked = await new EyeDropper().open().catch(() => null);
    if (isHexColor(picked?.sRGBHex)) onPick(picked.sRGBHex.toUpperCase());
  };
  return (
    <IconButton
      title="Pick color from screen"
      tone={embedded ? 'plain' : 'overlay'}
      size={embedded ? 28 : 36}
      radius={embedded ? 'var(--radius-inner)' : undefined}
      chromeOpacity={0.7}
      onClick={pick}
    >
      <Pipette size={15} />
    </IconButton>
  );
}
