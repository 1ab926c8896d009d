import { useEffect } from 'react';
import { useIsCovered } from '@/ui/cover';

/** For what shows that a recording runs: it goes on only while this can be seen. */
export function useShown({ show }: { show(): () => void }) {
  const isCovered = useIsCovered();
  useEffect(() => (isCovered ? undefined : show()), [isCovered, show]);
}
