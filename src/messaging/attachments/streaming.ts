import type { MessageAttachment } from '@/model/contents/attachments';

/** Whether a sound or video can be played before it is on the device. */
export function canStreamAttachment(_attachment: MessageAttachment): boolean {
  return false;
}

/** An address for players, or null when there is none now. It stays good until `stopStreaming`. */
export async function startStreaming(_attachment: MessageAttachment): Promise<string | null> {
  return null;
}

export function stopStreaming(_attachmentId: string): void {}
