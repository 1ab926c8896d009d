import Feather from '@expo/vector-icons/Feather';
import type { ReactNode } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { formatDateTime } from '@/model/people';
import type { GlyphName } from '@/ui/glyphs';
import { hitArea } from '@/ui/hit-area';
import { pressFade } from '@/ui/press-fill';

/** Below the system's own area at the top. */
export const VIEWER_MENU_TOP = 60;

interface ViewerHeaderProps {
  title?: string | null;
  /** As the server writes it. */
  time?: string | null;
  onBack(): void;
  /** Buttons. */
  children: ReactNode;
}

/** Along the top of a picture or video that fills the window. */
export function ViewerHeader({ title, time, onBack, children }: ViewerHeaderProps) {
  const { top } = useSafeAreaInsets();
  return (
    <View style={[styles.header, { paddingTop: top }]}>
      <ViewerButton icon="arrow-left" label="Назад" onPress={onBack} />
      <View style={styles.titles}>
        {title ? (
          <Text style={styles.title} numberOfLines={1}>
            {title}
          </Text>
        ) : null}
        {time ? <Text style={styles.time}>{formatDateTime(time)}</Text> : null}
      </View>
      {children}
    </View>
  );
}

interface ViewerButtonProps {
  icon: GlyphName | ((color: string) => ReactNode);
  /** Read aloud. */
  label: string;
  onPress(): void;
  disabled?: boolean;
}

export function ViewerButton({ icon, label, onPress, disabled }: ViewerButtonProps) {
  const color = disabled ? 'rgba(255,255,255,0.35)' : '#FFFFFF';
  return (
    <Pressable
      style={pressFade(styles.button)}
      {...hitArea({ top: 12, bottom: 12 })}
      onPress={onPress}
      disabled={disabled}
      accessibilityRole="button"
      accessibilityLabel={label}
    >
      {typeof icon === 'string' ? <Feather name={icon} size={22} color={color} /> : icon(color)}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  header: {
    position: 'absolute',
    top: 0,
    left: 0,
    right: 0,
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 6,
    backgroundColor: 'rgba(0,0,0,0.35)',
  },
  button: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center', borderRadius: 22 },
  titles: { flex: 1, minHeight: 52, justifyContent: 'center', paddingHorizontal: 6 },
  title: { color: '#FFFFFF', fontSize: 16, lineHeight: 20, fontWeight: '600' },
  time: { color: 'rgba(255,255,255,0.75)', fontSize: 12, lineHeight: 16 },
});
