import {
  type AttachmentKind,
  hasAudioExtension,
  type OutgoingAttachment,
} from '@/model/contents/attachments';
import type { PickedMedia } from '@/model/types/media';
import { toast } from '@/store/toast';

/** A file in the composer, waiting for the next message. */
export interface StagedAttachment {
  uri: string;
  mime: string;
  name: string;
  kind: AttachmentKind;
  width?: number;
  height?: number;
  /** For a voice message that was returned to the composer. */
  waveform?: number[];
  durationSeconds?: number;
}

/** Checks the name too, because not every browser knows the type of every song. */
export function getAttachmentKind(mime: string, name: string) {
  const [kind] = mime.split('/');
  if (kind === 'image' || kind === 'video') return kind;
  return kind === 'audio' || hasAudioExtension(name) ? 'audio' : 'file';
}

export const MAX_STAGED_FILES = 10;

/** Returns the first `limit` files, and notifies the user if there are more. */
export function limitFileCount<Item>(files: Item[], limit = MAX_STAGED_FILES): Item[] {
  if (files.length > limit) toast(`Не больше ${MAX_STAGED_FILES} файлов`);
  return files.slice(0, Math.max(0, limit));
}

/** Adds files after those already staged. An edited message also contains `alreadySent` files. */
export const addStagedFiles = (
  staged: StagedAttachment[],
  files: StagedAttachment[],
  alreadySent: unknown[] = [],
): StagedAttachment[] => limitFileCount([...staged, ...files], MAX_STAGED_FILES - alreadySent.length);

export const stagePickedMedia = ({ width, height, ...media }: PickedMedia): StagedAttachment => ({
  ...media,
  width: width ?? undefined,
  height: height ?? undefined,
});

/** Turns a file of an unsent message back into a staged one. */
export const restageAttachment = ({
  localUri: uri,
  mime,
  name,
  kind,
  width,
  height,
  waveform,
  durationSeconds,
}: OutgoingAttachment): StagedAttachment => ({
  uri,
  mime,
  name,
  kind,
  width: width ?? undefined,
  height: height ?? undefined,
  waveform,
  durationSeconds,
});
