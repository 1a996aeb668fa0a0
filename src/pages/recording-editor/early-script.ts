/*
 * Runs the early launch collection once, as soon as this script is evaluated.
 */
import { collectLaunchEarly } from './session/launch/collect-launch';

collectLaunchEarly();
