import Feather from '@expo/vector-icons/Feather';
import { useState } from 'react';
import { Animated, Pressable, ScrollView, Text } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { type MenuItem, READERS_ITEM } from './menu-items';
import type { MenuLayout } from './menu-layout';
import { ReadTime } from './read-time';
import type { Reader } from './readers';
import { ReadersPanel } from './readers-panel';
import { useMenuKeys } from './use-menu-keys';

const OPENING_MS = 240;

interface MenuCardProps {
  items: MenuItem[];
  readers: Reader[];
  readTime: string | null;
  layout: MenuLayout;
}

export function MenuCard({ items, readers, readTime, layout }: MenuCardProps) {
  const styles = useStyles();
  const menu = useMenuKeys();
  const [showsReaders, setShowsReaders] = useState(false);
  const [progress] = useState(() => new Animated.Value(0));
  const { card, wideCard } = layout;

  const toggleReaders = () => {
    setShowsReaders(!showsReaders);
    Animated.timing(progress, {
      toValue: showsReaders ? 0 : 1,
      duration: OPENING_MS,
      useNativeDriver: false, // the width changes
    }).start();
  };
  const between = (from: number, to: number) =>
    progress.interpolate({ inputRange: [0, 1], outputRange: [from, to] });

  return (
    <Animated.View
      ref={menu}
      accessibilityRole="menu"
      style={[
        styles.card,
        {
          top: card.top,
          maxHeight: card.maxHeight,
          left: between(card.left, wideCard.left),
          width: between(card.width, wideCard.width),
        },
      ]}
    >
      <ScrollView style={[styles.items, { width: card.width }]}>
        {readTime ? <ReadTime time={readTime} /> : null}
        {items.map((item) =>
          item === READERS_ITEM ? (
            <MenuRow
              key={item.label}
              {...item}
              icon={showsReaders ? 'eye-off' : 'eye'}
              onPress={toggleReaders}
            />
          ) : (
            <MenuRow key={item.label} {...item} />
          ),
        )}
      </ScrollView>
      {showsReaders ? <ReadersPanel readers={readers} width={wideCard.width - card.width} /> : null}
    </Animated.View>
  );
}

function MenuRow({ icon, label, destructive, onPress }: MenuItem) {
  const styles = useStyles();
  const { colors } = useTheme();
  const color = destructive ? colors.danger : colors.text;
  return (
    <Pressable
      accessibilityRole="menuitem"
      accessibilityLabel={label}
      style={({ pressed }) => [styles.item, pressed && styles.pressed]}
      onPress={onPress}
    >
      <Feather name={icon} size={20} color={color} />
      <Text style={[styles.label, { color }]}>{label}</Text>
    </Pressable>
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
    outlineWidth: 0, // the items show where the focus is
  },
  items: { flexGrow: 0, flexShrink: 0 },
  item: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    minHeight: 48,
    paddingHorizontal: 20,
    outlineOffset: -3,
  },
  pressed: { backgroundColor: colors.fillSubtle },
  label: { flex: 1, fontSize: 16 },
}));
