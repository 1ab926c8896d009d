import { createListeners } from '@/tools/listeners';

let online = true;
const changes = createListeners<[online: boolean]>();

/** For tests: simulates a change reported by the device. */
export function setOnlineForTest(next: boolean) {
  online = next;
  changes.emit(online);
}

export function isOnline(): boolean {
  return online;
}

export const onNetworkChange = changes.on;

let type: string | null = 'WIFI';

export function setConnectionTypeForTest(next: string | null) {
  type = next;
}

export const getConnectionType = async (): Promise<string | null> => type;
