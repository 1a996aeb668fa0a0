/*
 * Reports changes in the desktop's power state as events, and publishes the active power save
 * blockers in that same state. The monitor remembers the last power record and compares it with
 * the new one whenever the section changes. A change that leaves its three figures alone, such as
 * a new list of blockers, emits nothing.
 */
import { EventEmitter } from 'node:events';
import type { PowerMonitor, PowerSaveBlocker } from 'electron';
import { desktop } from '../desktop-state';

type PowerMonitorPart = Pick<PowerMonitor, 'getCurrentThermalState' | 'isOnBatteryPower'>;

class DesktopPowerMonitor extends EventEmitter implements PowerMonitorPart {
  private known = desktop.state.power;

  constructor() {
    super();
    desktop.on('changed', (section) => {
      if (section === 'power') this.compare();
    });
  }

  getCurrentThermalState = () => desktop.state.power.thermalState;
  isOnBatteryPower = () => desktop.state.power.isOnBattery;

  private compare(): void {
    const before = this.known;
    // Replaced before the events go out, so a change made by a listener is compared with the
    // current record.
    this.known = desktop.state.power;
    const { thermalState, speedLimit, isOnBattery } = this.known;
    if (thermalState !== before.thermalState) this.emit('thermal-state-change', { state: thermalState });
    if (speedLimit !== before.speedLimit) this.emit('speed-limit-change', { limit: speedLimit });
    if (isOnBattery !== before.isOnBattery) this.emit(isOnBattery ? 'on-battery' : 'on-ac');
  }
}

export const powerMonitor = new DesktopPowerMonitor();

const blockers = new Map<number, string>();
let lastBlockerId = 0;

const publish = () => desktop.patch('power', { saveBlockers: [...blockers.values()] });

export const powerSaveBlocker = {
  start(type: 'prevent-app-suspension' | 'prevent-display-sleep'): number {
    // Ids start at 1 and aren't reused, so stopping a blocker twice returns false and can't end a
    // later one.
    lastBlockerId += 1;
    blockers.set(lastBlockerId, type);
    publish();
    return lastBlockerId;
  },
  stop(id: number): boolean {
    const wasActive = blockers.delete(id);
    publish();
    return wasActive;
  },
  isStarted: (id: number) => blockers.has(id),
} satisfies PowerSaveBlocker;
