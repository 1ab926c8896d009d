import { useEffect } from 'react';
import { useIsCovered } from '@/ui/cover';

/** For views that show an active recording, which continues only while they are visible. */
export function useRecordingVisibility({ show }: { show(): () => void }) {
  const isCovered = useIsCovered();
  useEffect(() => (isCovered ? undefined : show()), [isCovered, show]);
}
