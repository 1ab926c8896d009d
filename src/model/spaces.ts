import { LEGACY_SPACE_ID, type Space } from './types/spaces';

type InSpace = { spaceId?: string | null } | null | undefined;

/** Returns the space that a chat, record or preference belongs to. */
export const spaceIdOf = (chat: InSpace): string => chat?.spaceId ?? LEGACY_SPACE_ID;

/** Returns the space of a chat, record or preference, or null for the global one, which requests omit. */
export const nonGlobalSpaceId = (chat: InSpace): string | null =>
  chat?.spaceId && chat.spaceId !== LEGACY_SPACE_ID ? chat.spaceId : null;

/** Returns whether the user may manage the space. No one manages the global one. */
export const isSpaceManager = ({ isLegacy, myRole }: Pick<Space, 'isLegacy' | 'myRole'>) =>
  !isLegacy && myRole !== 'MEMBER';
