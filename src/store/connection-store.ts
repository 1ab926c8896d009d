import { create } from 'zustand';
import { isOnline, onNetworkChange } from '@/platform/network';

/** Whether the device has a network; follows the platform by itself. */
export const useConnectionStore = create<{ isOnline: boolean }>()(() => ({ isOnline: isOnline() }));

onNetworkChange((isOnline) => {
  if (useConnectionStore.getState().isOnline !== isOnline) useConnectionStore.setState({ isOnline });
});
