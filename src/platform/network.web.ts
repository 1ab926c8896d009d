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

/** Few browsers tell; where none does, a computer is most often on a line that costs nothing. */
export async function connectionType(): Promise<string | null> {
  const { connection } = navigator as Navigator & { connection?: { type?: string } };
  return connection ? (connection.type?.toUpperCase() ?? 'WIFI') : 'WIFI';
}
