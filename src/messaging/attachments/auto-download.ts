import { connectionType } from '@/platform/network';
import { type AutoDownloadKind, getStorageSettings, loadStorageSettings } from './storage-settings';

/** Whether a file of this kind may be fetched because it is shown. When in doubt it is not. */
export async function isAutoDownloadAllowed(kind: AutoDownloadKind): Promise<boolean> {
  await loadStorageSettings();
  const mode = getStorageSettings().autoDownload[kind];
  if (mode !== 'wifi') return mode === 'always';
  const type = await connectionType().catch(() => null);
  return type === 'WIFI' || type === 'ETHERNET';
}
