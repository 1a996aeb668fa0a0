import { defineIncoming, definePushes, signature } from './define';

export const windowsIncoming = defineIncoming({
  'window:is-shown': { member: 'isWindowShown', call: signature<() => boolean>() },
});

/** Tells pages whether their window is visible, because a hidden window's page may still believe it is. */
export const windowsPushes = definePushes({
  'window:shown-change': { member: 'onWindowShownChange', call: signature<(isShown: boolean) => void>(1) },
});
