import { useEffect, useRef, useState } from 'react';
import { countBytesFreedByLimits } from '@/messaging/attachments/eviction';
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

/** Postpones the scan of thousands of files, which would delay the page on a phone. */
const waitForPageRender = () =>
  new Promise<void>((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
  });

const sum = (sizes: number[]) => sizes.reduce((total, size) => total + size, 0);

export function useStorage() {
  const [usage, setUsage] = useState<StorageUsage | null>(null);
  const [selection, setSelection] = useState<ReadonlySet<StorageCategory>>(new Set(STORAGE_CATEGORIES));
  const [settings, setSettings] = useState(getStorageSettings);
  const [isClearing, setClearing] = useState(false);
  const isMounted = useRef(true);

  const measure = async () => {
    await waitForPageRender();
    const newUsage = await getStorageUsage();
    if (isMounted.current) setUsage(newUsage);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(() => {
    isMounted.current = true;
    const load = () => void loadStorageSettings().then(setSettings);
    load();
    const stopListening = onStorageSettingsChange(load);
    void measure();
    return () => {
      isMounted.current = false;
      stopListening();
    };
  }, []);

  const categories = usage ? STORAGE_CATEGORIES.filter((category) => usage[category] > 0) : [];
  const selectedCategories = categories.filter((category) => selection.has(category));
  return {
    usage,
    categories,
    selection,
    settings,
    isClearing,
    total: usage ? sum(Object.values(usage)) : 0,
    selectedSize: usage ? sum(selectedCategories.map((category) => usage[category])) : 0,
    toggle(category: StorageCategory) {
      const newSelection = new Set(selection);
      if (selection.has(category)) newSelection.delete(category);
      else newSelection.add(category);
      setSelection(newSelection);
    },
    /** Returns how many more bytes the new limits would delete immediately than the current ones. */
    async getSizeToDelete(limits: StorageChanges) {
      const freedByNewLimits = await countBytesFreedByLimits(mergeStorageSettings(settings, limits));
      const freedByCurrentLimits = await countBytesFreedByLimits(settings);
      return freedByNewLimits - freedByCurrentLimits;
    },
    async change(changes: StorageChanges) {
      setSettings((previous) => mergeStorageSettings(previous, changes));
      await saveStorageSettings(changes);
      if (changes.autoDownload) return; // frees no space
      await applyStorageLimits();
      await measure();
    },
    async clear() {
      setClearing(true);
      await clearStorage(selectedCategories);
      setClearing(false);
      await measure();
    },
  };
}

export type StorageState = ReturnType<typeof useStorage>;
