import Feather from '@expo/vector-icons/Feather';
import type { ComponentProps, ReactNode } from 'react';
import { Pressable, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { ModalWindow } from '@/ui/modal-window';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

interface MapScreenProps {
  title: string;
  onPressTitle?(): void;
  onClose(): void;
  map: ReactNode;
  /** Content of the panel below the map. */
  children: ReactNode;
}

/** Map that fills the window. */
export function MapScreen({ title, onPressTitle, onClose, map, children }: MapScreenProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { top, bottom } = useSafeAreaInsets();
  return (
    <ModalWindow label={title} opaque animationType="slide" onRequestClose={onClose}>
      <View style={styles.screen}>
        {/* First in focus order: key presses inside the map's frame do not reach the app. */}
        <View style={[styles.bar, { top: top + 8 }]} pointerEvents="box-none">
          <Pressable
            accessibilityRole="button"
            accessibilityLabel="Назад"
            style={pressFill(styles.back, colors.surfaceElevated)}
            onPress={onClose}
          >
            <Feather name="arrow-left" size={22} color={colors.text} />
          </Pressable>
          <Pressable
            accessibilityRole={onPressTitle ? 'button' : 'header'}
            style={styles.title}
            disabled={!onPressTitle}
            onPress={onPressTitle}
          >
            <Text style={styles.titleText} numberOfLines={1}>
              {title}
            </Text>
          </Pressable>
          <View style={styles.spacer} />
        </View>
        <View style={styles.map}>{map}</View>
        <View style={[styles.panel, { paddingBottom: bottom + 16 }]}>
          <View style={styles.content}>{children}</View>
        </View>
      </View>
    </ModalWindow>
  );
}

interface LocationRowProps {
  icon: ComponentProps<typeof MaterialCommunityIcons>['name'];
  /** Defaults to the accent colour. */
  iconFill?: string;
  title: string;
  isDimmed?: boolean;
  detail: string;
}

/** A location in the panel below the map. */
export function LocationRow({ icon, iconFill, title, isDimmed, detail }: LocationRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.line}>
      <View style={[styles.icon, { backgroundColor: iconFill ?? colors.accent }]}>
        <MaterialCommunityIcons name={icon} size={24} color={iconFill ? '#FFFFFF' : colors.onAccent} />
      </View>
      <View style={styles.texts}>
        <Text style={[styles.name, isDimmed && styles.dimmed]} numberOfLines={2}>
          {title}
        </Text>
        <Text style={styles.detail} numberOfLines={1}>
          {detail}
        </Text>
      </View>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  map: { flex: 1 },
  bar: {
    position: 'absolute',
    zIndex: 1,
    left: 12,
    right: 12,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 8,
  },
  back: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 22,
    backgroundColor: colors.surface,
    boxShadow: '0 2px 8px rgba(0,0,0,0.2)',
  },
  title: {
    flexShrink: 1,
    height: 44,
    justifyContent: 'center',
    paddingHorizontal: 18,
    borderRadius: 22,
    backgroundColor: colors.surface,
    boxShadow: '0 2px 8px rgba(0,0,0,0.2)',
  },
  titleText: { color: colors.text, fontSize: 15, fontWeight: '600' },
  spacer: { width: 44 },
  panel: {
    paddingTop: 16,
    paddingHorizontal: 16,
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
    backgroundColor: colors.surface,
  },
  content: { width: '100%', maxWidth: 560, marginHorizontal: 'auto' },
  line: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  icon: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center', borderRadius: 22 },
  texts: { flex: 1, minWidth: 0 },
  name: { color: colors.text, fontSize: 16, lineHeight: 21, fontWeight: '600' },
  dimmed: { color: colors.textSecondary },
  detail: { marginTop: 2, color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
}));
