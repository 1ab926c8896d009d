import { type ComponentRef, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { View } from 'react-native';

/** Hands over files that are dropped on the element. */
export function useFileDrop(onDrop: (files: File[]) => void) {
  const ref = useRef<ComponentRef<typeof View>>(null);
  const [isOver, setIsOver] = useState(false);
  const drop = useEffectEvent(onDrop);

  useEffect(() => {
    const area = ref.current as unknown as HTMLElement;
    const stops = new AbortController();
    const { signal } = stops;
    const hasFiles = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes('Files') ?? false;
    const isOutside = ({ relatedTarget }: DragEvent) => !area.contains(relatedTarget as Node | null);
    const enter = (event: DragEvent) => {
      if (hasFiles(event)) setIsOver(true);
    };
    const leave = (event: DragEvent) => {
      if (isOutside(event)) setIsOver(false);
    };
    const take = (event: DragEvent) => {
      setIsOver(false);
      const files = [...(event.dataTransfer?.files ?? [])];
      if (files.length > 0) drop(files);
    };
    area.addEventListener('dragenter', enter, { signal });
    area.addEventListener('dragleave', leave, { signal });
    area.addEventListener('drop', take, { signal });
    // A file that misses the chat would take the place of the whole app.
    const stay = (event: DragEvent) => {
      if (hasFiles(event)) event.preventDefault();
    };
    window.addEventListener('dragover', stay, { signal });
    window.addEventListener('drop', stay, { signal });
    return () => stops.abort();
  }, []);
  return { ref, isOver };
}
