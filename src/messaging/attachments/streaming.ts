import type { MessageAttachment } from '@/model/contents/attachments';

export function canStreamAttachment(_attachment: MessageAttachment): boolean {
  return false;
}
