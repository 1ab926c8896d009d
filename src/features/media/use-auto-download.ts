import { useEffect, useState } from 'react';
import { isAutoDownloadAllowed } from '@/messaging/attachments/auto-download';
import type { AutoDownloadKind } from '@/messaging/attachments/storage-settings';

/** Returns undefined until known. The result does not change while the file is shown. */
export function useAutoDownloadAllowed(kind: AutoDownloadKind): boolean | undefined {
  const [result, setResult] = useState<{ kind: AutoDownloadKind; isAllowed: boolean }>();
  useEffect(() => {
    let isCancelled = false;
    void isAutoDownloadAllowed(kind).then((isAllowed) => {
      if (!isCancelled) setResult({ kind, isAllowed });
    });
    return () => {
      isCancelled = true;
    };
  }, [kind]);
  return result?.kind === kind ? result.isAllowed : undefined;
}
