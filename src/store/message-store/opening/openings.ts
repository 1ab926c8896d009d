import { perAccountAndMode } from '@/core/account-store';

interface Opening {
  isOvertaken: boolean;
}

/** The latest opening of each chat; earlier ones no longer show anything. */
const worldOpenings = perAccountAndMode(() => new Map<string, Opening>());

export function startOpening(conversationId: string) {
  const opening: Opening = { isOvertaken: false };
  worldOpenings().set(conversationId, opening);
  const isLatest = () => worldOpenings().get(conversationId) === opening;
  return {
    isLatest,
    /** False if a later opening or a jump has since decided what the chat shows. */
    mayPaint: () => isLatest() && !opening.isOvertaken,
  };
}

/** Stops a chat that is still opening from scrolling back after the user has moved elsewhere in it. */
export function preserveScrollPosition(conversationId: string): void {
  const opening = worldOpenings().get(conversationId);
  if (opening) opening.isOvertaken = true;
}
