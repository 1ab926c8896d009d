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

/** Few browsers tell. Where none does, a computer is most often on a line that costs nothing; a phone may pay for it. */
export async function connectionType(): Promise<string | null> {
  const { connection } = navigator as Navigator & { connection?: { type?: string } };
  const isComputer = window.matchMedia('(pointer: fine)').matches;
  return connection?.type?.toUpperCase() ?? (isComputer ? 'WIFI' : null);
}
