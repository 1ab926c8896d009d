import { hasAudioExtension } from '@/model/contents/attachments';
import { createFileUrl } from '@/platform/file-urls';
import { getImageSize } from '@/platform/image-processing';
import { pickDocuments, pickImagesAndVideos } from '@/platform/pickers';
import { isDrawable, type PickedFile } from '@/platform/pickers-types';
import { getAttachmentKind, MAX_STAGED_FILES, type StagedAttachment } from './staged-files';

const UNKNOWN_TYPE = 'application/octet-stream';

/** Lets the user pick documents. All of them are sent unchanged, even images. */
export const pickFile = async (): Promise<StagedAttachment[]> => (await pickDocuments()).map(toDocument);

function toDocument({ uri, mime, name: pickedName }: PickedFile): StagedAttachment {
  const name = pickedName || 'file';
  const isAudio = mime?.startsWith('audio/') || hasAudioExtension(name);
  return { uri, mime: mime || UNKNOWN_TYPE, name, kind: isAudio ? 'audio' : 'file' };
}

/** Lets the user pick files. Images and videos among them are sent as such, not as documents. */
export async function pickFileOfAnyKind(): Promise<StagedAttachment[]> {
  const files = await pickFile();
  return Promise.all(
    files.map((file) => addImageSize({ ...file, kind: getAttachmentKind(file.mime, file.name) })),
  );
}

export const pickImageOrVideo = async (): Promise<StagedAttachment[]> =>
  (await pickImagesAndVideos(MAX_STAGED_FILES)).map(toMediaAttachment);

function toMediaAttachment(file: PickedFile): StagedAttachment {
  const { uri, mime, name, width, height } = file;
  const size = { width, height };
  if (mime?.startsWith('video/')) return { uri, mime, name: name || 'video.mp4', kind: 'video', ...size };
  if (!isDrawable(file)) return toDocument(file); // recipients can still save it
  return { uri, mime: mime || 'image/jpeg', name: name || 'photo.jpg', kind: 'image', ...size };
}

/** Stages files that were dropped on the chat or pasted into the composer. */
export function stagePastedFiles(files: File[]): Promise<StagedAttachment[]> {
  return Promise.all(
    files.map((file, index) => {
      const kind = getAttachmentKind(file.type, file.name);
      return addImageSize({
        uri: createFileUrl(file),
        mime: file.type || UNKNOWN_TYPE,
        name: file.name || (kind === 'image' ? `image-${Date.now()}-${index}.png` : 'file'),
        kind,
      });
    }),
  );
}

/**
 * Adds an image's size, without which a large photo would not be resized. An undecodable image is sent as a
 * file that recipients can save.
 */
async function addImageSize(file: StagedAttachment): Promise<StagedAttachment> {
  if (file.kind !== 'image') return file;
  const size = await getImageSize(file.uri).catch(() => null);
  return size ? { ...file, ...size } : { ...file, kind: 'file' };
}
