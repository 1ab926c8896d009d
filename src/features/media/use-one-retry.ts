import { useEffect, useEffectEvent } from 'react';
import { perAccount } from '@/core/account-store';
import { createDevLogger } from '@/core/dev-logger';
import type { AttachmentFileState } from './use-attachment-file';

const log = createDevLogger('attachment-image');

/** Attachment ids. */
const retried = perAccount(() => new Set<string>());

/** A download that broke off goes on by itself once in a run of the app, also when it was the app that stopped. */
export function useOneRetry(attachmentId: string, { place, download }: AttachmentFileState) {
  const retry = useEffectEvent(() => {
    if (retried().has(attachmentId)) return;
    retried().add(attachmentId);
    log('auto retry', { attachmentId });
    download();
  });
  useEffect(() => {
    if (place === 'failed') retry();
  }, [place]);
}
