import { LEGACY_SPACE_ID, type Space } from './types/spaces';

type InSpace = { spaceId?: string | null } | null | undefined;

/** The space that a chat, a record or a preference belongs to. */
export const spaceIdOf = (chat: InSpace): string => chat?.spaceId ?? LEGACY_SPACE_ID;

/** The same, but null for the global space, which requests leave out. */
export const ownSpaceOf = (chat: InSpace): string | null =>
  chat?.spaceId && chat.spaceId !== LEGACY_SPACE_ID ? chat.spaceId : null;

/** May lead the space. The global one is led by nobody. */
export const isSpaceManager = ({ isLegacy, myRole }: Pick<Space, 'isLegacy' | 'myRole'>) =>
  !isLegacy && myRole !== 'MEMBER';
