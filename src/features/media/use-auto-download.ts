import { useEffect, useState } from 'react';
import { isAutoDownloadAllowed } from '@/messaging/attachments/auto-download';
import type { AutoDownloadKind } from '@/messaging/attachments/storage-settings';

/** Returns undefined until known. The result does not change while the file is shown. */
export function useAutoDownloadAllowed(kind: AutoDownloadKind): boolean | undefined {
  const [answer, setAnswer] = useState<{ kind: AutoDownloadKind; isAllowed: boolean }>();
  useEffect(() => {
    let isOver = false;
    void isAutoDownloadAllowed(kind).then((isAllowed) => isOver || setAnswer({ kind, isAllowed }));
    return () => {
      isOver = true;
    };
  }, [kind]);
  return answer?.kind === kind ? answer.isAllowed : undefined;
}
