import { useState } from 'react';
import type { DockDeviceOption } from './device-picker';

interface DeviceListOptions {
  load: () => Promise<DockDeviceOption[]>;
  /** Stands in until the devices are listed anew. */
  prefetched: DockDeviceOption[] | null | undefined;
  failureMessage: string;
}

/** The devices of a picker, which are listed anew each time that it opens. */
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
