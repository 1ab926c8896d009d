import type { StagedAttachment } from '@/features/media/picking/staged';
import type { PickedMedia } from '@/model/types/media';

export interface AttachmentPickerSheetProps {
  /** In the order of picking. The sheet stays open until its owner removes it. */
  onSend(items: PickedMedia[], caption: string): void;
  onPickFile(): void;
  onPickRecentFile?(file: StagedAttachment): void;
  onPickCamera(): void;
  /** By the system's own picker, where the gallery cannot be read. */
  onPickImageFallback(): void;
  onPickLocation?(): void;
  onPickPoll?(): void;
  onPickContact?(): void;
  onClose(): void;
}

export function AttachmentPickerSheet(_props: AttachmentPickerSheetProps) {
  return null;
}
