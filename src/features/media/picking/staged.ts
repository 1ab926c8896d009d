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
  /** For a voice message that was taken back. */
  waveform?: number[];
  durationSeconds?: number;
}

/** Checks the name too, because not every browser knows the type of every song. */
export function kindOfFile(mime: string, name: string) {
  const [kind] = mime.split('/');
  if (kind === 'image' || kind === 'video') return kind;
  return kind === 'audio' || hasAudioExtension(name) ? 'audio' : 'file';
}

export const MOST_STAGED = 10;

/** Returns the first files, as many as a message can have, and tells the user if there were more. */
export function takeFirst<Chosen>(files: Chosen[], atMost = MOST_STAGED): Chosen[] {
  if (files.length > atMost) toast(`Не больше ${MOST_STAGED} файлов`);
  return files.slice(0, Math.max(0, atMost));
}

/** Adds files after those already staged. `sent` are in the message already. */
export const withStaged = (
  staged: StagedAttachment[],
  files: StagedAttachment[],
  sent: unknown[] = [],
): StagedAttachment[] => takeFirst([...staged, ...files], MOST_STAGED - sent.length);

export const stagedMedia = ({ width, height, ...media }: PickedMedia): StagedAttachment => ({
  ...media,
  width: width ?? undefined,
  height: height ?? undefined,
});

/** Stages a file of a message that was taken back unsent. */
export const stagedAgain = ({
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
