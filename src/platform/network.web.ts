export function isOnline(): boolean {
  return navigator.onLine;
}

export function onNetworkChange(listener: (online: boolean) => void): () => void {
  const tell = () => listener(navigator.onLine);
  window.addEventListener('online', tell);
  window.addEventListener('offline', tell);
  return () => {
    window.removeEventListener('online', tell);
    window.removeEventListener('offline', tell);
  };
}

/** Few browsers report the type. Otherwise a computer counts as unmetered; a phone may pay for its data. */
export async function connectionType(): Promise<string | null> {
  const { connection } = navigator as Navigator & { connection?: { type?: string } };
  const isComputer = window.matchMedia('(pointer: fine)').matches;
  return connection?.type?.toUpperCase() ?? (isComputer ? 'WIFI' : null);
}
