export function isOnline(): boolean {
  return navigator.onLine;
}

export function onNetworkChange(listener: (online: boolean) => void): () => void {
  const notify = () => listener(navigator.onLine);
  window.addEventListener('online', notify);
  window.addEventListener('offline', notify);
  return () => {
    window.removeEventListener('online', notify);
    window.removeEventListener('offline', notify);
  };
}

/** Few browsers report the type. Otherwise a computer counts as unmetered; a phone may pay for its data. */
export async function getConnectionType(): Promise<string | null> {
  const { connection } = navigator as Navigator & { connection?: { type?: string } };
  const isComputer = window.matchMedia('(pointer: fine)').matches;
  return connection?.type?.toUpperCase() ?? (isComputer ? 'WIFI' : null);
}
