import { type ComponentRef, useRef, useState } from 'react';
import { Animated, ScrollView, type View } from 'react-native';
import { ActionMenuRow } from '@/ui/action-menu';
import { useLayerFocus } from '@/ui/back-press';
import { makeStyles } from '@/ui/theme/make-styles';
import { type MenuItem, READERS_ITEM } from './menu-items';
import type { MenuLayout } from './menu-layout';
import { ReadTime } from './read-time';
import type { Reader } from './readers';
import { ReadersPanel } from './readers-panel';

const OPENING_MS = 240;

interface MenuCardProps {
  items: MenuItem[];
  readers: Reader[];
  readTime: string | null;
  layout: MenuLayout;
}

export function MenuCard({ items, readers, readTime, layout }: MenuCardProps) {
  const styles = useStyles();
  const menu = useRef<ComponentRef<typeof View>>(null);
  useLayerFocus(menu); // the arrow keys start here, not in the reactions above
  const [showsReaders, setShowsReaders] = useState(false);
  const [progress] = useState(() => new Animated.Value(0));
  const { card, wideCard } = layout;

  const toggleReaders = () => {
    setShowsReaders(!showsReaders);
    Animated.timing(progress, {
      toValue: showsReaders ? 0 : 1,
      duration: OPENING_MS,
      useNativeDriver: false, // the width is animated
    }).start();
  };
  const interpolate = (from: number, to: number) =>
    progress.interpolate({ inputRange: [0, 1], outputRange: [from, to] });

  const itemStyles = { style: styles.item, labelStyle: styles.label };
  return (
    <Animated.View
      ref={menu}
      accessibilityRole="menu"
      tabIndex={-1}
      style={[
        styles.card,
        {
          top: card.top,
          maxHeight: card.maxHeight,
          left: interpolate(card.left, wideCard.left),
          width: interpolate(card.width, wideCard.width),
        },
      ]}
    >
      <ScrollView style={[styles.items, { width: card.width }]}>
        {readTime ? <ReadTime time={readTime} /> : null}
        {items.map((item) =>
          item === READERS_ITEM ? (
            <ActionMenuRow
              key={item.label}
              {...item}
              {...itemStyles}
              icon={showsReaders ? 'eye-off' : 'eye'}
              onPress={toggleReaders}
            />
          ) : (
            <ActionMenuRow key={item.label} {...item} {...itemStyles} />
          ),
        )}
      </ScrollView>
      {showsReaders ? <ReadersPanel readers={readers} width={wideCard.width - card.width} /> : null}
    </Animated.View>
  );
}

const useStyles = makeStyles((colors) => ({
  card: {
    position: 'absolute',
    overflow: 'hidden',
    flexDirection: 'row',
    paddingVertical: 8,
    borderRadius: 16,
    backgroundColor: colors.surfaceElevated,
    boxShadow: '0 8px 28px rgba(0,0,0,0.28)',
    outlineWidth: 0, // the items show the focus
  },
  items: { flexGrow: 0, flexShrink: 0 },
  item: { paddingHorizontal: 20 },
  label: { fontSize: 16, fontWeight: '400' },
}));
