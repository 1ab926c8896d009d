import { hasAudioExtension } from '@/model/contents/attachments';
import { addressOfFile } from '@/platform/picked-files';
import { pickDocuments, pickPictures } from '@/platform/pickers';
import { getImageSize } from '@/platform/pictures';
import { MOST_STAGED, type StagedAttachment } from './staged';

const UNKNOWN_TYPE = 'application/octet-stream';

/** Documents go out as they are, pictures among them too. */
export async function pickFile(): Promise<StagedAttachment[]> {
  const files = await pickDocuments();
  return files.map(({ uri, mime, name: given }) => {
    const name = given || 'file';
    const isSound = mime?.startsWith('audio/') || hasAudioExtension(name);
    return { uri, mime: mime || UNKNOWN_TYPE, name, kind: isSound ? 'audio' : 'file' };
  });
}

export async function pickImage(): Promise<StagedAttachment[]> {
  const pictures = await pickPictures(MOST_STAGED);
  return pictures.map(({ uri, mime, name, width, height }) => ({
    uri,
    mime: mime || 'image/jpeg',
    name: name || 'photo.jpg',
    kind: 'image',
    width,
    height,
  }));
}

/** Files that were dropped on the chat or pasted into the composer. */
export function stagePastedFiles(files: File[]): Promise<StagedAttachment[]> {
  return Promise.all(
    files.map(async (file, index) => {
      const uri = addressOfFile(file);
      const kind = kindOfType(file.type);
      const isPicture = kind === 'image';
      return {
        uri,
        mime: file.type || UNKNOWN_TYPE,
        name: file.name || (isPicture ? `image-${Date.now()}-${index}.png` : 'file'),
        kind,
        // Without it a large photo would be sent as large as it is.
        ...(isPicture && (await getImageSize(uri).catch(() => null))),
      };
    }),
  );
}

function kindOfType(mime: string): StagedAttachment['kind'] {
  const [kind] = mime.split('/');
  return kind === 'image' || kind === 'video' || kind === 'audio' ? kind : 'file';
}
