import type { MediaViewerActions } from '@/model/types/media';

interface MediaViewerReactionBarProps {
  /** For the message of the picture or video on show. Without them there is no bar. */
  actions: MediaViewerActions | null;
  /** Kept free below the bar. */
  bottomInset: number;
  isKeyboardVisible: boolean;
  /** Closes the viewer. */
  onClose(): void;
  /** Shown beside the quoted message. */
  thumbnailUri?: string;
}

/** At the bottom of a viewer: reactions and answers to the message that is on show. */
export function MediaViewerReactionBar(_props: MediaViewerReactionBarProps) {
  return null;
}
