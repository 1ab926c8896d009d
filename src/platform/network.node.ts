let online = true;
const listeners = new Set<(online: boolean) => void>();

/** For tests: what the device would tell. */
export function setOnlineForTest(next: boolean) {
  online = next;
  for (const listener of listeners) listener(online);
}

export function isOnline(): boolean {
  return online;
}

export function onNetworkChange(listener: (online: boolean) => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

let type: string | null = 'WIFI';

export function setConnectionTypeForTest(next: string | null) {
  type = next;
}

export const connectionType = async (): Promise<string | null> => type;
