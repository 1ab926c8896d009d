import { createContext, use } from 'react';
import { useWindowDimensions } from 'react-native';
import { isMouseDevice } from '@/ui/pointer';
import { useWideLayout, useWidePaneWidth } from '@/ui/wide-layout';

export const ROW_PADDING = 12;
/** Left and right together. */
export const BUBBLE_PADDING = 24;
/** Of a group's member. */
export const AVATAR_SIZE = 50;
/** With the gap behind it. */
const AVATAR_COLUMN = AVATAR_SIZE + 6;
/** From the row's edge to where nothing lies under its selection mark. */
const MARK_ROOM = 28;
const SELECTION_SHIFT = 34;
const MOST_MEDIA_WIDTH = 360;
/** What a mouse finds beside a bubble, with the edges of the row. */
const ACTIONS_ROOM = 110;
const NARROWEST_BESIDE_ACTIONS = 200;

/** What stands beside the messages and takes from their width. */
export const SideRoomContext = createContext(0);

/** The widest a bubble gets in a transcript of this width. */
export function bubbleMaxWidth(transcript: number, hasAvatar: boolean, isMouse: boolean): number {
  const side = isMouse ? ACTIONS_ROOM + (hasAvatar ? AVATAR_COLUMN : 0) : 70;
  const narrowest = isMouse ? NARROWEST_BESIDE_ACTIONS : 120;
  return Math.max(narrowest, Math.min(0.78 * transcript, 560, transcript - side));
}

function useTranscriptWidth(): number {
  const { width } = useWindowDimensions();
  const paneWidth = useWidePaneWidth();
  return (useWideLayout() ? paneWidth : width) - use(SideRoomContext);
}

export function useBubbleMaxWidth(hasAvatar: boolean): number {
  return bubbleMaxWidth(useTranscriptWidth(), hasAvatar, isMouseDevice());
}

/** Without it the buttons beside a bubble would push it out of the transcript. */
export const useRoomForActions = (): boolean =>
  useTranscriptWidth() >= NARROWEST_BESIDE_ACTIONS + ACTIONS_ROOM + AVATAR_COLUMN;

/** Of a bubble that pictures fill. */
export const mediaWidth = (bubbleWidth: number) => Math.min(bubbleWidth, MOST_MEDIA_WIDTH);

/** What a video note can grow to while it plays. */
export function useVideoNoteRoom(hasAvatar: boolean): number {
  const room = useTranscriptWidth() - 4 * ROW_PADDING - (hasAvatar ? AVATAR_COLUMN : 0);
  return Math.min(room, MOST_MEDIA_WIDTH);
}

/** What is left of an avatar's width beside the selection mark, once the row has moved so far. */
export const avatarScaleBesideMark = (shift: number) =>
  Math.min(1, (ROW_PADDING + AVATAR_SIZE + shift - MARK_ROOM) / AVATAR_SIZE);

/** How far a row can make room for its selection mark, the widest bubble included. */
export function useSelectionShift(hasAvatar: boolean): number {
  const transcript = useTranscriptWidth();
  const taken = 2 * ROW_PADDING + (hasAvatar ? AVATAR_COLUMN : 0);
  const room = transcript - taken - bubbleMaxWidth(transcript, hasAvatar, isMouseDevice());
  return Math.max(0, Math.min(SELECTION_SHIFT, room));
}
