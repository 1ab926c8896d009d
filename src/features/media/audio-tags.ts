import type { OutgoingAttachment } from '@/model/contents/attachments';

export type SentAudioTags = Pick<OutgoingAttachment, 'audioTitle' | 'audioArtist' | 'audioCover'>;

export async function readTagsForSend(_uri: string): Promise<SentAudioTags> {
  return {};
}
