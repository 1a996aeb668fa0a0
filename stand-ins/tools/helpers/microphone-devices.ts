/*
 * Returns the microphones listed in the system state.
 */
import { runCommand } from '../run-program';
import { readSystemState } from '../system-state';

await runCommand(() => readSystemState().microphones);
