import { useEffect, useRef, useState } from 'react';
import {
  getStorageSettings,
  loadStorageSettings,
  type StorageSettings,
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

/** Looking through thousands of files would hold a phone's page up. */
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
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, as the page opens
  useEffect(() => {
    isShown.current = true;
    void loadStorageSettings().then(setSettings);
    void measure();
    return () => {
      isShown.current = false;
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
    async change(changes: Partial<StorageSettings>) {
      const next = { ...settings, ...changes };
      setSettings(next);
      await saveStorageSettings(next);
      if (changes.autoDownload) return; // it frees nothing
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

export type Storage = ReturnType<typeof useStorage>;
