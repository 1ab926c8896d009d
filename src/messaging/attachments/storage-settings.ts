import { perAccountAndMode } from '@/core/account-store';
import { createCrossTabChannel } from '@/platform/cross-tab-channel';
import { documentPath } from '@/platform/files';
import { decoyAwareFile } from '@/storage/decoy-aware-files';
import { createListeners } from '@/tools/listeners';

export const AUTO_DOWNLOAD_KINDS = ['photo', 'video', 'gif', 'videoNote'] as const;
export const AUTO_DOWNLOAD_MODES = ['always', 'wifi', 'never'] as const;
export type AutoDownloadKind = (typeof AUTO_DOWNLOAD_KINDS)[number];
export type AutoDownloadMode = (typeof AUTO_DOWNLOAD_MODES)[number];

const GIB = 1024 ** 3;
/** In bytes; null is no limit. */
export const CACHE_SIZE_STEPS = [GIB, 5 * GIB, 16 * GIB, 32 * GIB, null] as const;
/** In days; null is no limit. */
export const MAX_AGE_STEPS = [3, 7, 30, null] as const;

/** Settings of the device, not of an account. */
export interface StorageSettings {
  maxCacheBytes: number | null;
  maxAgeDays: number | null;
  autoDownload: Record<AutoDownloadKind, AutoDownloadMode>;
}

const DEFAULTS: StorageSettings = {
  maxCacheBytes: 5 * GIB,
  maxAgeDays: null,
  autoDownload: { photo: 'always', video: 'wifi', gif: 'always', videoNote: 'always' },
};
const PATH = documentPath('storage-settings.json');

/** What is chosen behind the decoy PIN applies only there. */
const activeSettings = perAccountAndMode(() => ({
  settings: DEFAULTS,
  loading: null as Promise<StorageSettings> | null,
}));

function sanitise(value: unknown): StorageSettings {
  const stored = (value && typeof value === 'object' ? value : {}) as Partial<StorageSettings>;
  const readLimit = (name: 'maxCacheBytes' | 'maxAgeDays') => {
    const storedLimit = stored[name];
    return storedLimit === null || typeof storedLimit === 'number' ? storedLimit : DEFAULTS[name];
  };
  const modes = AUTO_DOWNLOAD_KINDS.map((kind) => {
    const mode = stored.autoDownload?.[kind];
    return [kind, mode && AUTO_DOWNLOAD_MODES.includes(mode) ? mode : DEFAULTS.autoDownload[kind]];
  });
  return {
    maxCacheBytes: readLimit('maxCacheBytes'),
    maxAgeDays: readLimit('maxAgeDays'),
    autoDownload: Object.fromEntries(modes),
  };
}

const tabs = createCrossTabChannel<null>('storage-settings');
const changeListeners = createListeners();
tabs.listen(() => {
  activeSettings().loading = null; // reloaded on next use
  changeListeners.emit();
});

/** Fires when another tab has changed the settings. Returns a function that unsubscribes. */
export const onStorageSettingsChange = changeListeners.on;

export async function loadStorageSettings(): Promise<StorageSettings> {
  const memory = activeSettings();
  memory.loading ??= decoyAwareFile(PATH)
    .read()
    .then((text) => sanitise(JSON.parse(text ?? '{}')))
    .catch(() => DEFAULTS);
  memory.settings = await memory.loading;
  return memory.settings;
}

/** Returns the defaults until the settings are loaded. */
export const getStorageSettings = (): StorageSettings => activeSettings().settings;

export type StorageChanges = Partial<Omit<StorageSettings, 'autoDownload'>> & {
  autoDownload?: Partial<StorageSettings['autoDownload']>;
};

export const mergeStorageSettings = (
  settings: StorageSettings,
  changes: StorageChanges,
): StorageSettings => ({
  ...settings,
  ...changes,
  autoDownload: { ...settings.autoDownload, ...changes.autoDownload },
});

/** Saves these settings and keeps all others, including those that another tab has just changed. */
export async function saveStorageSettings(changes: StorageChanges): Promise<void> {
  const memory = activeSettings();
  const file = decoyAwareFile(PATH);
  memory.loading = loadStorageSettings().then((settings) => mergeStorageSettings(settings, changes));
  memory.settings = await memory.loading;
  await file.write(JSON.stringify(memory.settings)).catch(() => {}); // they still apply until the next reload
  tabs.send(null);
}
