/*
 * Mirrors Electron's power events into one shared object between attaching and detaching.
 * Attaching clears the speed limits of the previous measurement and reads the current thermal and
 * battery state, then the handlers keep the object up to date. Detaching leaves the last values in
 * place, so they can still be read afterwards.
 */
import { powerMonitor } from 'electron';
import type { PerformanceDiagnosisSnapshot } from '#contracts/application/diagnostics';

const MAX_SPEED_LIMIT_EVENTS = 20;

type PowerState = Pick<
  PerformanceDiagnosisSnapshot['system'],
  'thermalState' | 'cpuSpeedLimitPercent' | 'cpuSpeedLimitEvents' | 'onBatteryPower'
>;

/** The last reported power state. It is only updated during a performance measurement. */
const state: PowerState = {
  thermalState: null,
  cpuSpeedLimitPercent: null,
  cpuSpeedLimitEvents: [],
  onBatteryPower: null,
};

/**
 * Prevents double registration: a second `on` would record each change twice, and one `off`
 * removes only one of the two.
 */
let isWatching = false;

/**
 * The handlers are constants because `off` needs the same function that was given to `on`.
 */
const onThermalState = (details: { state: string }) => {
  state.thermalState = details.state;
};
const onSpeedLimit = ({ limit }: { limit: number }) => {
  state.cpuSpeedLimitPercent = limit;
  state.cpuSpeedLimitEvents.push({ atIso: new Date().toISOString(), limitPercent: limit });
  if (state.cpuSpeedLimitEvents.length > MAX_SPEED_LIMIT_EVENTS) state.cpuSpeedLimitEvents.shift();
};
const onBattery = () => {
  state.onBatteryPower = true;
};
const onMains = () => {
  state.onBatteryPower = false;
};

/**
 * Copies deeply, because the handler changes the list of events in place and a caller's snapshot
 * would change with it.
 */
export const getPowerState = (): PowerState => structuredClone(state);

export function attachPowerDiagnosisListeners(): void {
  if (isWatching) return;
  isWatching = true;
  state.cpuSpeedLimitEvents = [];
  state.cpuSpeedLimitPercent = null;
  try {
    const thermalState = powerMonitor.getCurrentThermalState();
    state.onBatteryPower = powerMonitor.isOnBatteryPower();
    state.thermalState = thermalState;
  } catch {
    // If either query fails, both values are null. The listeners are still attached, so later
    // events can fill them in.
    state.thermalState = null;
    state.onBatteryPower = null;
  }
  powerMonitor.on('thermal-state-change', onThermalState);
  powerMonitor.on('speed-limit-change', onSpeedLimit);
  powerMonitor.on('on-battery', onBattery);
  powerMonitor.on('on-ac', onMains);
}

export function detachPowerDiagnosisListeners(): void {
  if (!isWatching) return;
  isWatching = false;
  powerMonitor.off('thermal-state-change', onThermalState);
  powerMonitor.off('speed-limit-change', onSpeedLimit);
  powerMonitor.off('on-battery', onBattery);
  powerMonitor.off('on-ac', onMains);
}
