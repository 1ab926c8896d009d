import type { BottomTabBarProps } from 'expo-router/js-tabs';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';
import { WIDE_RAIL_WIDTH } from './wide-layout';

/** The tabs as a column at the left edge, instead of the bar at the bottom. */
export function WideTabRail({ state, descriptors, emitter, navigateToTab, insets }: BottomTabBarProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={[styles.rail, { paddingTop: insets.top + 8, paddingBottom: insets.bottom + 8 }]}>
      <ScrollView showsVerticalScrollIndicator={false} contentContainerStyle={styles.items} role="tablist">
        {state.routes.map((route, index) => {
          const options = descriptors[route.key]?.options;
          const isFocused = index === state.index;
          const color = isFocused ? colors.accent : colors.tabBarInactive;
          const label =
            typeof options?.tabBarLabel === 'string' ? options.tabBarLabel : (options?.title ?? route.name);
          const badge = options?.tabBarBadge;
          const open = () => {
            const event = emitter.emit({ type: 'tabPress', target: route.key, canPreventDefault: true });
            if (!isFocused && !event.defaultPrevented) navigateToTab(route.key);
          };
          return (
            <Pressable
              key={route.key}
              style={({ pressed }) => [styles.item, isFocused && styles.focused, pressed && styles.pressed]}
              onPress={open}
              accessibilityRole="button"
              aria-selected={isFocused}
              accessibilityLabel={options?.tabBarAccessibilityLabel ?? label}
            >
              <View>
                {options?.tabBarIcon?.({ focused: isFocused, color, size: 24 })}
                {badge !== undefined && badge !== '' ? <View style={styles.dot} /> : null}
              </View>
              <Text style={[styles.label, { color }]} numberOfLines={1}>
                {label}
              </Text>
            </Pressable>
          );
        })}
      </ScrollView>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  rail: {
    width: WIDE_RAIL_WIDTH,
    borderRightWidth: StyleSheet.hairlineWidth,
    borderRightColor: colors.border,
    backgroundColor: colors.tabBarBackground,
  },
  items: { gap: 4, paddingHorizontal: 6 },
  item: { alignItems: 'center', gap: 4, paddingVertical: 8, borderRadius: 12 },
  focused: { backgroundColor: colors.fillSubtle },
  pressed: { opacity: 0.7 },
  dot: {
    position: 'absolute',
    top: -2,
    right: -4,
    width: 8,
    height: 8,
    borderRadius: 4,
    backgroundColor: colors.danger,
  },
  label: { fontSize: 11, lineHeight: 14, fontWeight: '600', textAlign: 'center' },
}));
