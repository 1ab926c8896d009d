import { useWindowDimensions } from 'react-native';
import { isMouseDevice } from '@/ui/pointer';
import { useWideChatListWidth, useWideLayout } from '@/ui/wide-layout';

const AVATAR_COLUMN = 56;

/** The widest a bubble gets in a transcript of this width. */
export function bubbleMaxWidth(transcript: number, hasAvatar: boolean, isMouse: boolean): number {
  const side = isMouse ? 110 + (hasAvatar ? AVATAR_COLUMN : 0) : 70;
  return Math.max(isMouse ? 200 : 120, Math.min(0.78 * transcript, 560, transcript - side));
}

export function useBubbleMaxWidth(hasAvatar: boolean): number {
  const { width } = useWindowDimensions();
  const listWidth = useWideChatListWidth();
  const transcript = useWideLayout() ? width - listWidth : width;
  return bubbleMaxWidth(transcript, hasAvatar, isMouseDevice());
}
