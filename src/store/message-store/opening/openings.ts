import { perWorld } from '@/core/account-store';

interface Opening {
  isOvertaken: boolean;
}

/** The latest opening of each chat; an earlier one shows nothing any more. */
const worldOpenings = perWorld(() => new Map<string, Opening>());

export function beginOpening(conversationId: string) {
  const opening: Opening = { isOvertaken: false };
  worldOpenings().set(conversationId, opening);
  const isLatest = () => worldOpenings().get(conversationId) === opening;
  return {
    isLatest,
    /** A later opening, or a jump, may have decided since what the chat shows. */
    mayPaint: () => isLatest() && !opening.isOvertaken,
  };
}

/** The reader has gone elsewhere while the chat is still opening: it must not take him back. */
export function keepReaderPlace(conversationId: string): void {
  const opening = worldOpenings().get(conversationId);
  if (opening) opening.isOvertaken = true;
}
