import { defineIncoming, definePushes, signature } from './define';

export const windowsIncoming = defineIncoming({
  'window:is-shown': { member: 'isWindowShown', call: signature<() => boolean>() },
});

/** The page of a hidden or minimised window may still think that it is visible, so the main process tells it. */
export const windowsPushes = definePushes({
  'window:shown-change': { member: 'onWindowShownChange', call: signature<(isShown: boolean) => void>(1) },
});
