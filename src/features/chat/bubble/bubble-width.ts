import { createContext, use } from 'react';
import { useWindowDimensions } from 'react-native';
import { isMouseDevice } from '@/ui/pointer';
import { useWideLayout, useWidePaneWidth } from '@/ui/wide-layout';

export const ROW_PADDING = 12;
/** Left and right combined. */
export const BUBBLE_PADDING = 24;
/** For members of a group. */
export const AVATAR_SIZE = 50;
/** Includes the gap after the avatar. */
const AVATAR_COLUMN = AVATAR_SIZE + 6;
/** Width at the row's edge that the selection mark needs. */
const MARK_WIDTH = 28;
const SELECTION_SHIFT = 34;
const MAX_MEDIA_WIDTH = 360;
/** Width of the mouse actions beside a bubble, including the padding of the row. */
const ACTIONS_WIDTH = 110;
const MIN_WIDTH_BESIDE_ACTIONS = 200;
/** On touch screens, which have no actions beside a bubble. */
const TOUCH_MARGIN = 70;
const MIN_TOUCH_WIDTH = 120;
const MAX_BUBBLE_WIDTH = 560;
const MAX_TIMELINE_SHARE = 0.78;

/** Width taken by content beside the messages. */
export const SideWidthContext = createContext(0);

export function getBubbleMaxWidth(
  timelineWidth: number,
  { hasAvatar = false, isMouse = false } = {},
): number {
  const reservedWidth = isMouse ? ACTIONS_WIDTH + (hasAvatar ? AVATAR_COLUMN : 0) : TOUCH_MARGIN;
  const minWidth = isMouse ? MIN_WIDTH_BESIDE_ACTIONS : MIN_TOUCH_WIDTH;
  const maxWidth = Math.min(
    MAX_TIMELINE_SHARE * timelineWidth,
    MAX_BUBBLE_WIDTH,
    timelineWidth - reservedWidth,
  );
  return Math.max(minWidth, maxWidth);
}

function useTranscriptWidth(): number {
  const { width } = useWindowDimensions();
  const paneWidth = useWidePaneWidth();
  return (useWideLayout() ? paneWidth : width) - use(SideWidthContext);
}

export function useBubbleMaxWidth(hasAvatar: boolean): number {
  return getBubbleMaxWidth(useTranscriptWidth(), { hasAvatar, isMouse: isMouseDevice() });
}

/** Returns whether the buttons fit beside a bubble; otherwise they would push it out of the timeline. */
export const useSideActionsFit = (): boolean =>
  useTranscriptWidth() >= MIN_WIDTH_BESIDE_ACTIONS + ACTIONS_WIDTH + AVATAR_COLUMN;

/** Returns the width of a bubble filled by images. */
export const getMediaWidth = (bubbleWidth: number) => Math.min(bubbleWidth, MAX_MEDIA_WIDTH);

/** Returns the maximum width of a video note while it plays. */
export function useVideoNoteMaxWidth(hasAvatar: boolean): number {
  const availableWidth = useTranscriptWidth() - 4 * ROW_PADDING - (hasAvatar ? AVATAR_COLUMN : 0);
  return Math.min(availableWidth, MAX_MEDIA_WIDTH);
}

/** Returns the scale at which an avatar fits beside the selection mark, once the row has moved by `shift`. */
export const getAvatarScaleBesideMark = (shift: number) =>
  Math.min(1, (ROW_PADDING + AVATAR_SIZE + shift - MARK_WIDTH) / AVATAR_SIZE);

/** Returns how far a row can move to make room for its selection mark, even with the widest bubble. */
export function useSelectionShift(hasAvatar: boolean): number {
  const timelineWidth = useTranscriptWidth();
  const usedWidth = 2 * ROW_PADDING + (hasAvatar ? AVATAR_COLUMN : 0);
  const availableWidth =
    timelineWidth - usedWidth - getBubbleMaxWidth(timelineWidth, { hasAvatar, isMouse: isMouseDevice() });
  return Math.max(0, Math.min(SELECTION_SHIFT, availableWidth));
}
