import { useEffect, useState } from 'react';
import { getSpaceMembers } from '@/api/spaces-api';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import { listLocalSpaceMemberTags, replaceLocalSpaceMemberTags } from '@/storage/space-member-tags';

type SpaceTags = ReadonlyMap<string, string | null>;

const NO_TAGS: SpaceTags = new Map();

/** What the members of a space are called there: from the device at once, then from the server. */
export function useSpaceTags(spaceId: string | null | undefined): SpaceTags {
  const [tags, setTags] = useState(NO_TAGS);
  useEffect(() => {
    setTags(NO_TAGS);
    if (!spaceId || spaceId === LEGACY_SPACE_ID) return;
    let isCurrent = true;
    let isFresh = false;
    const show = (found: SpaceTags) => {
      if (isCurrent) setTags(found);
    };
    const load = async () => {
      const members = await getSpaceMembers(spaceId);
      const fresh = new Map(members.map(({ userId, tag }) => [userId, tag]));
      isFresh = true;
      show(fresh);
      await replaceLocalSpaceMemberTags(spaceId, fresh);
    };
    const ignore = () => {}; // names stand without them
    listLocalSpaceMemberTags(spaceId).then((known) => !isFresh && show(known), ignore);
    load().catch(ignore);
    return () => {
      isCurrent = false;
    };
  }, [spaceId]);
  return tags;
}
