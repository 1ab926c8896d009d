import type { FeedAudience } from '@/model/types/messages';
import { LEGACY_SPACE_ID, type Space } from '@/model/types/spaces';
import { useFeedStore } from '@/store/feed-store';
import { useSpacesStore } from '@/store/spaces-store';
import { getSpaceName } from '../card/card-byline';

interface PostAudience {
  audience: FeedAudience;
  /** Text above a post while it is being written. */
  description: string;
}

const isGlobal = ({ id, isLegacy }: Space) => isLegacy || id === LEGACY_SPACE_ID;

/** Returns who sees a post written in the feed of one space, or of all spaces. */
function getPostAudience(
  spaceId: string | null,
  spaces: Space[],
  spaceNames: Readonly<Record<string, string>>,
): PostAudience {
  if (spaceId === null) {
    return {
      audience: {
        toContacts: true,
        spaceIds: spaces.filter((space) => !isGlobal(space)).map(({ id }) => id),
      },
      description: 'Увидят контакты и участники ваших пространств',
    };
  }
  const isGlobalFeed =
    spaceId === LEGACY_SPACE_ID || spaces.some((space) => space.id === spaceId && isGlobal(space));
  if (isGlobalFeed) {
    return { audience: { toContacts: true, spaceIds: [] }, description: 'Увидят ваши контакты' };
  }
  return {
    audience: { toContacts: false, spaceIds: [spaceId] },
    description: `Увидят участники «${getSpaceName(spaceNames, spaceId)}»`,
  };
}

export function usePostAudience(): PostAudience {
  const activeSpaceId = useFeedStore((state) => state.activeSpaceId);
  const spaces = useSpacesStore((state) => state.spaces);
  const spaceNames = useSpacesStore((state) => state.spaceNames);
  return getPostAudience(activeSpaceId, spaces, spaceNames);
}

/** Returns the audience that is currently shown above the post. */
export function getCurrentAudience(): FeedAudience {
  const { spaces, spaceNames } = useSpacesStore.getState();
  return getPostAudience(useFeedStore.getState().activeSpaceId, spaces, spaceNames).audience;
}
