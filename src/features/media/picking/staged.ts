import type { AttachmentKind, OutgoingAttachment } from '@/model/contents/attachments';
import type { PickedMedia } from '@/model/types/media';

/** A file that waits above the composer for the next message. */
export interface StagedAttachment {
  uri: string;
  mime: string;
  name: string;
  kind: AttachmentKind;
  width?: number;
  height?: number;
  /** Of a voice message that was taken back. */
  waveform?: number[];
  durationSeconds?: number;
}

export const MOST_STAGED = 10;

/** Those that were there stay, in their order. */
export const withStaged = (staged: StagedAttachment[], files: StagedAttachment[]): StagedAttachment[] =>
  [...staged, ...files].slice(0, MOST_STAGED);

export const stagedMedia = ({ width, height, ...media }: PickedMedia): StagedAttachment => ({
  ...media,
  width: width ?? undefined,
  height: height ?? undefined,
});

/** The files of a message that was taken back unsent. */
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
