import type { PickedMedia } from '@/model/types/media';

export interface CameraCaptureScreenProps {
  onCaptured(media: PickedMedia): void;
  onOpenGallery(): void;
  onSwitchToVideoNote(): void;
  onClose(): void;
}

export function CameraCaptureScreen(_props: CameraCaptureScreenProps) {
  return null;
}
