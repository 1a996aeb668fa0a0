/*
 * Sample pictures of the onboarding screens, one entry per state worth looking at. Each entry
 * renders a step with fixed props and handlers that do nothing, so no Onboarding store or page
 * bridge is involved. A small helper gives all of them the same size and wait.
 */
import type { ReactNode } from 'react';
import { onDesk } from '#ui-kit/gallery/desk.tsx';
import type { Picture, Pictures } from '#ui-kit/gallery/picture.ts';
import { PermissionsScreen } from './permissions-screen';
import { FreeShortcutsStep, OpenKeyboardSettingsStep, ShortcutChoiceStep } from './shortcut-steps';
import { ShortcutSummaryStep } from './shortcut-summary-step';

const nothing = () => {};
/**
 * Spread into steps that take only some of these props. TypeScript accepts the surplus because it
 * comes from a spread; written out as attributes, it would be an error.
 */
const actions = { busy: false, onAllow: nothing, onContinue: nothing, onRestart: nothing, onBack: nothing };
const granted = {
  screenRecording: 'granted',
  accessibility: 'granted',
  microphone: 'granted',
  camera: 'granted',
} as const;

const screen = (content: ReactNode): Picture => ({ width: 540, height: 690, waitMs: 500, show: () => onDesk(content) });

export default {
  permissions: screen(
    <PermissionsScreen
      {...actions}
      restartPending={false}
      statuses={{ ...granted, camera: 'denied', accessibility: 'denied' }}
    />,
  ),
  restart: screen(<PermissionsScreen {...actions} restartPending statuses={granted} />),
  choice: screen(<ShortcutChoiceStep {...actions} onDismiss={nothing} />),
  'open-settings': screen(<OpenKeyboardSettingsStep {...actions} onOpenSettings={nothing} />),
  waiting: screen(<FreeShortcutsStep {...actions} blocked={['Command+Shift+3']} />),
  summary: screen(<ShortcutSummaryStep style="command" busy={false} onFinish={nothing} />),
  'summary-with-option': screen(<ShortcutSummaryStep style="option" busy={false} onFinish={nothing} />),
} satisfies Pictures;
