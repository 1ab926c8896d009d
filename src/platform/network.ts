import {
  addNetworkStateListener,
  getNetworkStateAsync,
  type NetworkState,
  NetworkStateType,
} from 'expo-network';
import { createListeners } from '@/tools/listeners';

let online = true;
const changes = createListeners<[online: boolean]>();

function update(state: NetworkState) {
  // Unknown counts as connected: a wrong "offline" would hold back work that could succeed. Whether Android
  // reaches its own test page says nothing about our server, because many networks block that page.
  const isNowOnline = state.isConnected !== false || state.type === NetworkStateType.UNKNOWN;
  if (isNowOnline === online) return;
  online = isNowOnline;
  changes.emit(online);
}

getNetworkStateAsync().then(update, () => {});
addNetworkStateListener(update);

export function isOnline(): boolean {
  return online;
}

export const onNetworkChange = changes.on;

/** "WIFI", "ETHERNET", "CELLULAR" and others; null if the device does not report it. */
export async function getConnectionType(): Promise<string | null> {
  return (await getNetworkStateAsync()).type ?? null;
}
