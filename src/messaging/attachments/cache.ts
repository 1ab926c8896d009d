import type { MessageAttachment } from '@/model/contents/attachments';

export async function getFinalAttachmentPathIfCached(_attachment: MessageAttachment): Promise<string | null> {
  return null;
}

export function getFinalAttachmentPathIfCachedSync(_attachment: MessageAttachment): string | null {
  return null;
}
