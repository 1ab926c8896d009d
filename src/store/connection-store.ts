import { create } from 'zustand';
import { isOnline, onNetworkChange } from '@/platform/network';

/** Whether the device is online. Follows the platform's network state automatically. */
export const useConnectionStore = create<{ isOnline: boolean }>()(() => ({ isOnline: isOnline() }));

onNetworkChange((isOnline) => {
  if (useConnectionStore.getState().isOnline !== isOnline) useConnectionStore.setState({ isOnline });
});
