import { perAccountAndMode } from '@/core/account-store';

interface Opening {
  isSuperseded: boolean;
}

/** The latest opening of each chat; earlier ones no longer show anything. */
const getOpenings = perAccountAndMode(() => new Map<string, Opening>());

export function startOpening(conversationId: string) {
  const opening: Opening = { isSuperseded: false };
  getOpenings().set(conversationId, opening);
  const isLatest = () => getOpenings().get(conversationId) === opening;
  return {
    isLatest,
    /** False if a later opening or a jump has since decided what the chat shows. */
    canPaint: () => isLatest() && !opening.isSuperseded,
  };
}

/** Stops a chat that is still opening from scrolling back after the user has moved elsewhere in it. */
export function preserveScrollPosition(conversationId: string): void {
  const opening = getOpenings().get(conversationId);
  if (opening) opening.isSuperseded = true;
}
