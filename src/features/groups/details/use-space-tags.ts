import { getSpaceMembers } from '@/api/spaces-api';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import { listLocalSpaceMemberTags, replaceLocalSpaceMemberTags } from '@/storage/space-member-tags';
import { useQuery } from '@/ui/use-query';

type SpaceTags = ReadonlyMap<string, string | null>;

const NO_TAGS: SpaceTags = new Map();

/** Returns the tags of a space's members, first from the device, then from the server. */
export function useSpaceTags(spaceId: string | null | undefined): SpaceTags {
  const queryKey = spaceId && spaceId !== LEGACY_SPACE_ID ? spaceId : null;
  // Names are shown without tags until they have loaded.
  const stored = useQuery(queryKey, () => listLocalSpaceMemberTags(queryKey!));
  const fetched = useQuery(queryKey, async () => {
    const members = await getSpaceMembers(queryKey!);
    const tags = new Map(members.map(({ userId, tag }) => [userId, tag]));
    replaceLocalSpaceMemberTags(queryKey!, tags).catch(() => {}); // the next load retries
    return tags;
  });
  const loaded = [fetched, stored].find(({ status }) => status === 'success');
  return loaded?.value ?? NO_TAGS;
}
