import { useFocusEffect } from 'expo-router';
import { type ReactNode, useCallback, useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { useJoiningStore } from '@/features/groups/joining/open-groups';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import { Button } from '@/ui/button';
import { makeStyles } from '@/ui/theme/make-styles';
import { CollapseOnHide } from './collapse-on-hide';
import { DiscoverRow, DiscoverSkeletonRow } from './discover-row';
import { type DiscoverItem, useDiscoverStore } from './discover-store';

/** Suggests groups, channels and bots: first those of the space, then global ones. */
export function Discover({ spaceId }: { spaceId: string }) {
  const styles = useStyles();
  const isHidden = useDiscoverStore((state) => state.isHidden);
  const visibleCount = useDiscoverStore((state) => state.visibleCount);
  const { items, isLoading } = useDiscoverItems(spaceId);
  const [collapsing, setCollapsing] = useState(false);
  const { hide, finishHiding, showMore } = useDiscoverStore.getState();
  if (isHidden) {
    if (collapsing) setCollapsing(false); // starts expanded next time
    return null;
  }

  const startHiding = () => {
    hide();
    setCollapsing(true);
  };
  // Rendered all at once: a row that arrived later would move others from under the finger.
  const content = !isLoading && items.length > 0 && (
    <CollapseOnHide collapsing={collapsing} onCollapsed={finishHiding}>
      <Card onHide={startHiding}>
        {items.slice(0, visibleCount).map((item) => (
          <DiscoverRow key={item.id} item={item} />
        ))}
        {items.length > visibleCount ? (
          <Button variant="link" small label="Показать ещё" style={styles.more} onPress={showMore} />
        ) : null}
      </Card>
    </CollapseOnHide>
  );
  const skeleton = (
    <Card>
      <DiscoverSkeletonRow />
      <DiscoverSkeletonRow />
    </Card>
  );
  return <DiscoverSlot loading={isLoading} skeleton={skeleton} content={content} />;
}

interface DiscoverSlotProps {
  loading: boolean;
  skeleton: ReactNode;
  content: ReactNode;
}

const DiscoverSlot = ({ loading, skeleton, content }: DiscoverSlotProps) =>
  content || (loading ? skeleton : null);

function useDiscoverItems(spaceId: string) {
  const items = useDiscoverStore((state) => state.items);
  const isLoaded = useDiscoverStore((state) => state.isLoaded);
  const cachedGroups = useDiscoverStore((state) => state.spaceGroups);
  const joinedIds = useJoiningStore((state) => state.joinedGroupIds);
  const [failedSpaceId, setFailedSpaceId] = useState<string | null>(null);
  useFocusEffect(
    useCallback(() => {
      const { load, loadSpaceGroups } = useDiscoverStore.getState();
      void load();
      loadSpaceGroups(spaceId).then(
        () => setFailedSpaceId(null),
        () => setFailedSpaceId(spaceId), // cached groups stay
      );
    }, [spaceId]),
  );
  const spaceGroups = cachedGroups?.spaceId === spaceId ? cachedGroups.groups : null;
  const allItems = useMemo(() => {
    const byId = new Map<string, DiscoverItem>();
    for (const group of spaceGroups ?? []) byId.set(group.id, { kind: 'group', id: group.id, group });
    for (const item of items) if (!byId.has(item.id)) byId.set(item.id, item);
    return [...byId.values()].filter(({ id }) => !joinedIds.includes(id));
  }, [items, spaceGroups, joinedIds]);
  const isLoadingGroups = spaceId !== LEGACY_SPACE_ID && !spaceGroups && failedSpaceId !== spaceId;
  return { items: allItems, isLoading: !isLoaded || isLoadingGroups };
}

function Card({ onHide, children }: { onHide?: () => void; children: ReactNode }) {
  const styles = useStyles();
  return (
    <View style={styles.card}>
      <View style={styles.head}>
        <Text style={styles.caption} accessibilityRole="header" numberOfLines={1}>
          Вам может быть интересно
        </Text>
        {onHide ? <Button variant="link" small label="Скрыть" style={styles.hide} onPress={onHide} /> : null}
      </View>
      {children}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  card: {
    marginTop: 12,
    paddingBottom: 6,
    borderLeftWidth: 3,
    borderLeftColor: colors.accent,
    // 12% opacity.
    backgroundColor: /^#[0-9a-f]{6}$/i.test(colors.accent) ? `${colors.accent}1F` : colors.fillSubtle,
  },
  head: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingLeft: 11,
    paddingRight: 14,
  },
  caption: { flex: 1, color: colors.text, fontSize: 14, lineHeight: 19, fontWeight: '700' },
  hide: { alignSelf: 'stretch', justifyContent: 'center' },
  more: { minHeight: 44, alignItems: 'center', justifyContent: 'center' },
}));
