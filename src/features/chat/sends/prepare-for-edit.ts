import { compressImageForSend } from '@/features/media/picking/previews';
import type { StagedAttachment } from '@/features/media/picking/staged-files';
import type { OutgoingAttachment } from '@/model/contents/attachments';
import { withUnsavedWarning } from '@/store/unsaved-work';

/** Prepares files that are added to a sent message. Closing the page meanwhile would lose them. */
export const prepareForEdit = (staged: StagedAttachment[]): Promise<OutgoingAttachment[]> =>
  withUnsavedWarning(Promise.all(staged.map(toOutgoingAttachment)));

async function toOutgoingAttachment({
  uri,
  mime,
  width,
  height,
  ...file
}: StagedAttachment): Promise<OutgoingAttachment> {
  const source = { uri, mime, width: width ?? null, height: height ?? null };
  const { uri: localUri, ...image } = file.kind === 'image' ? await compressImageForSend(source) : source;
  return { ...file, ...image, localUri, compress: file.kind === 'video' };
}
