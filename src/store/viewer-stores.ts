import { createAccountStore } from '@/core/account-store';
import { standsInFor } from '@/core/not-built';
import type { MessageAttachment } from '@/model/contents/attachments';

/** What a viewer offers beside the picture or video; what is absent is not offered. */
export interface ImageViewerActions {
  canDelete: boolean;
  onReply?(): void;
  onReplyText?(text: string): void;
  onReplyVoice?(uri: string, waveform: number[], durationSeconds: number): void;
  onDelete?(): void;
  onForward?(): void;
  onSendEdited?(picture: { uri: string; width: number; height: number }, caption: string): void;
  onReact?(emoji: string): void;
  ownReactionEmoji?: string | null;
  senderName?: string | null;
  createdAt?: string;
  /** To this one picture. */
  imageReactions?: { emoji: string; count: number; isOwn: boolean }[];
  caption?: string;
}

export type MediaViewerActions = ImageViewerActions;

interface ImageViewerState {
  open(
    attachments: MessageAttachment[],
    index: number,
    actionsByAttachment?: (ImageViewerActions | null)[],
  ): void;
}

interface VideoViewerState {
  open(attachment: MessageAttachment, actions?: MediaViewerActions): void;
}

standsInFor('viewers');
export const useImageViewerStore = createAccountStore<ImageViewerState>(() => ({ open() {} }));
export const useVideoViewerStore = createAccountStore<VideoViewerState>(() => ({ open() {} }));
