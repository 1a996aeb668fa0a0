/*
 * Settles a device permission by a preset answer or a message box and stores the result in the
 * desktop's state. Calls that arrive while a question is open wait for the same promise, so that
 * one box serves them all.
 */
import { desktop } from '../../desktop-state';

type Device = 'microphone' | 'camera' | 'screen';

const PURPOSES: Record<Device, string> = {
  microphone: 'access the microphone',
  camera: 'access the camera',
  screen: 'record this computer’s screen and audio',
};

async function askPerson(device: Device): Promise<boolean> {
  const answer = await desktop.ask({
    id: desktop.nextId(),
    kind: 'message',
    type: 'question',
    windowId: null,
    title: '',
    message: `“${desktop.state.application.name}” would like to ${PURPOSES[device]}.`,
    detail: '',
    buttons: ['Allow', 'Don’t Allow'],
    defaultButton: 0,
    cancelButton: 1,
    checkboxLabel: null,
    isChecked: false,
    isFromSystem: true,
  });
  // Only the first button grants; an answer without a button counts as a refusal.
  return 'button' in answer && answer.button === 0;
}

const questions = new Map<Device, Promise<void>>();

/** Asks for the permission to use the device. As on macOS, the person is asked once, and the answer is stored. */
export async function askPermission(device: Device): Promise<boolean> {
  const { permissions } = desktop.state;
  if (permissions[device] === 'not-determined') {
    const question =
      questions.get(device) ??
      Promise.resolve(permissions.grantsWhenAsked ?? askPerson(device)).then((isGranted) => {
        // Forgets the settled question, so that a permission set back to "not-determined" is asked
        // for again.
        questions.delete(device);
        desktop.patch('permissions', { [device]: isGranted ? 'granted' : 'denied' });
      });
    questions.set(device, question);
    await question;
  }
  // Reads the state anew, because the permissions taken above may predate the answer.
  return desktop.state.permissions[device] === 'granted';
}
