import { useEffect, useRef, useState } from 'react';
import { bytesFreedByLimits } from '@/messaging/attachments/eviction';
import {
  getStorageSettings,
  loadStorageSettings,
  mergeStorageSettings,
  onStorageSettingsChange,
  type StorageChanges,
  saveStorageSettings,
} from '@/messaging/attachments/storage-settings';
import {
  applyStorageLimits,
  clearStorage,
  getStorageUsage,
  STORAGE_CATEGORIES,
  type StorageCategory,
  type StorageUsage,
} from '@/messaging/storage-usage';

/** Scanning thousands of files would delay the page on a phone. */
const pageIsDrawn = () =>
  new Promise<void>((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
  });

const sum = (sizes: number[]) => sizes.reduce((total, size) => total + size, 0);

export function useStorage() {
  const [usage, setUsage] = useState<StorageUsage | null>(null);
  const [selection, setSelection] = useState<ReadonlySet<StorageCategory>>(new Set(STORAGE_CATEGORIES));
  const [settings, setSettings] = useState(getStorageSettings);
  const [isClearing, setClearing] = useState(false);
  const isShown = useRef(true);

  const measure = async () => {
    await pageIsDrawn();
    const measured = await getStorageUsage();
    if (isShown.current) setUsage(measured);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(() => {
    isShown.current = true;
    const load = () => void loadStorageSettings().then(setSettings);
    load();
    const stopListening = onStorageSettingsChange(load);
    void measure();
    return () => {
      isShown.current = false;
      stopListening();
    };
  }, []);

  const shown = usage ? STORAGE_CATEGORIES.filter((category) => usage[category] > 0) : [];
  const chosen = shown.filter((category) => selection.has(category));
  return {
    ...{ usage, shown, selection, settings, isClearing },
    total: usage ? sum(Object.values(usage)) : 0,
    selectedSize: usage ? sum(chosen.map((category) => usage[category])) : 0,
    toggle(category: StorageCategory) {
      const next = new Set(selection);
      if (!next.delete(category)) next.add(category);
      setSelection(next);
    },
    /** Returns how many bytes the new limits would delete immediately that the current ones keep. */
    async sizeTakenBy(limits: StorageChanges) {
      return (
        (await bytesFreedByLimits(mergeStorageSettings(settings, limits))) -
        (await bytesFreedByLimits(settings))
      );
    },
    async change(changes: StorageChanges) {
      setSettings((before) => mergeStorageSettings(before, changes));
      await saveStorageSettings(changes);
      if (changes.autoDownload) return; // frees no space
      await applyStorageLimits();
      await measure();
    },
    async clear() {
      setClearing(true);
      await clearStorage(chosen);
      setClearing(false);
      await measure();
    },
  };
}

export type StorageState = ReturnType<typeof useStorage>;
