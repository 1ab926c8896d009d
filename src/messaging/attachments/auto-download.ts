import { getConnectionType } from '@/platform/network';
import { type AutoDownloadKind, getStorageSettings, loadStorageSettings } from './storage-settings';

/** Returns whether a file of this kind may be downloaded as soon as it is displayed. False when in doubt. */
export async function isAutoDownloadAllowed(kind: AutoDownloadKind): Promise<boolean> {
  await loadStorageSettings();
  const mode = getStorageSettings().autoDownload[kind];
  if (mode !== 'wifi') return mode === 'always';
  const type = await getConnectionType().catch(() => null);
  return type === 'WIFI' || type === 'ETHERNET';
}
