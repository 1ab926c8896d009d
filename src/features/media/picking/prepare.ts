import type { AttachmentKind, OutgoingAttachment } from '@/model/contents/attachments';
import { withUnsavedWarning } from '@/store/unsaved-work';
import { readTagsForSend } from '../audio-tags';
import { compressImageForSend, makeMediaThumb, makeVideoThumbs } from './previews';
import type { StagedAttachment } from './staged-files';

type Preparation = (file: OutgoingAttachment) => Promise<Partial<OutgoingAttachment>>;

async function preparePhoto({ localUri, mime, width, height }: OutgoingAttachment) {
  const { uri, ...photo } = await compressImageForSend({ uri: localUri, mime, width, height });
  const thumb = await makeMediaThumb({ uri, kind: 'image' });
  return { localUri: uri, ...photo, ...(thumb && { thumb }) };
}

const PREPARATIONS: Record<AttachmentKind, Preparation> = {
  image: preparePhoto,
  video: async ({ localUri }) => ({ compress: true, ...(await makeVideoThumbs(localUri)) }),
  video_note: ({ localUri }) => makeVideoThumbs(localUri),
  audio: ({ localUri }) => readTagsForSend(localUri),
  file: async ({ localUri, mime }) => (mime.startsWith('video/') ? makeVideoThumbs(localUri) : {}),
};

const toOutgoingAttachment = ({ uri, width, height, ...file }: StagedAttachment): OutgoingAttachment => ({
  ...file,
  localUri: uri,
  width: width ?? null,
  height: height ?? null,
});

async function prepare(staged: StagedAttachment): Promise<OutgoingAttachment> {
  const file = toOutgoingAttachment(staged);
  return { ...file, ...(await PREPARATIONS[file.kind](file)) };
}

const preparedFiles = new WeakMap<StagedAttachment, Promise<OutgoingAttachment>>();

/** Prepares all files in parallel. Never rejects: previews that cannot be created are left out. */
const prepareAll = (files: StagedAttachment[]): Promise<OutgoingAttachment[]> =>
  Promise.all(
    files.map((staged) => {
      const file = preparedFiles.get(staged) ?? prepare(staged);
      preparedFiles.set(staged, file);
      return file;
    }),
  );

/** Prepares files while they wait in a composer, because a large photo takes a second. */
export const prepareInAdvance = (files: StagedAttachment[]): void => void prepareAll(files);

/**
 * Prepares the files of a message. Counts as unsaved work, because the message has left the composer but is
 * not stored yet.
 */
export const prepareForSend = (files: StagedAttachment[]): Promise<OutgoingAttachment[]> =>
  withUnsavedWarning(prepareAll(files));
