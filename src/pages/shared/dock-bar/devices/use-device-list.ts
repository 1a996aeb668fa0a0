import { useState } from 'react';
import type { DockDeviceOption } from './device-picker';

interface DeviceListOptions {
  load: () => Promise<DockDeviceOption[]>;
  /** Devices of an earlier request, shown while the list is loading. */
  prefetched: DockDeviceOption[] | null | undefined;
  failureMessage: string;
}

/** Returns the devices for a picker, and a function that loads them again each time it opens. */
export function useDeviceList({ load, prefetched, failureMessage }: DeviceListOptions) {
  const [list, setList] = useState({ devices: [] as DockDeviceOption[], isLoading: false });

  const refresh = async () => {
    setList({ devices: prefetched ?? [], isLoading: !prefetched });
    try {
      setList({ devices: await load(), isLoading: false });
    } catch (error) {
      console.error(failureMessage, error);
      setList(({ devices }) => ({ devices, isLoading: false }));
    }
  };

  return { ...list, refresh };
}
