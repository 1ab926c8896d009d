import { type ComponentRef, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { View } from 'react-native';
import { getDataTransferFiles } from '@/features/media/picking/data-transfer-files';

const hasFiles = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes('Files') ?? false;

// Otherwise, the browser would replace the app with a file that is dropped anywhere else.
for (const type of ['dragover', 'drop'] as const) {
  window.addEventListener(type, (event) => hasFiles(event) && event.preventDefault());
}

/** Reports files that are dropped on the element. Null accepts none. */
export function useFileDrop(onDrop: ((files: File[]) => void) | null) {
  const ref = useRef<ComponentRef<typeof View>>(null);
  const [isDragOver, setDragOver] = useState(false);
  const drop = useEffectEvent((files: File[]) => onDrop?.(files));
  const acceptsFiles = onDrop !== null;

  useEffect(() => {
    if (!acceptsFiles) return;
    const area = ref.current as unknown as HTMLElement;
    const controller = new AbortController();
    const { signal } = controller;
    const isOutside = ({ relatedTarget }: DragEvent) => !area.contains(relatedTarget as Node | null);
    const enter = (event: DragEvent) => {
      if (hasFiles(event)) setDragOver(true);
    };
    const leave = (event: DragEvent) => {
      if (isOutside(event)) setDragOver(false);
    };
    const handleDrop = (event: DragEvent) => {
      setDragOver(false);
      const files = event.dataTransfer ? getDataTransferFiles(event.dataTransfer) : [];
      if (files.length > 0) drop(files);
    };
    area.addEventListener('dragenter', enter, { signal });
    area.addEventListener('dragleave', leave, { signal });
    area.addEventListener('drop', handleDrop, { signal });
    return () => controller.abort();
  }, [acceptsFiles]);
  return { ref, isDragOver };
}
