import Feather from '@expo/vector-icons/Feather';
import { StatusBar } from 'expo-status-bar';
import type { ReactNode } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { formatDateTime } from '@/model/times';
import type { GlyphName } from '@/ui/glyphs';
import { hitArea } from '@/ui/hit-area';
import { pressFade } from '@/ui/press-fill';

interface ViewerHeaderProps {
  title?: string | null;
  /** An ISO date, as in a message. */
  createdAt?: string | null;
  onBack(): void;
  /** Buttons on the right. */
  children?: ReactNode;
}

/** Header of a viewer: who sent the image or video, and what can be done with it. */
export function ViewerHeader({ title, createdAt, onBack, children }: ViewerHeaderProps) {
  const { top } = useSafeAreaInsets();
  return (
    <View style={[styles.header, { paddingTop: top }]}>
      <StatusBar style="light" />
      <ViewerHeaderButton icon="arrow-left" label="Назад" onPress={onBack} />
      <View style={styles.texts}>
        {title ? (
          <Text style={styles.title} numberOfLines={1}>
            {title}
          </Text>
        ) : null}
        {createdAt ? <Text style={styles.time}>{formatDateTime(createdAt)}</Text> : null}
      </View>
      {children}
    </View>
  );
}

interface ViewerHeaderButtonProps {
  icon: GlyphName | ((color: string) => ReactNode);
  label: string;
  disabled?: boolean;
  onPress(): void;
}

export function ViewerHeaderButton({ icon, label, disabled, onPress }: ViewerHeaderButtonProps) {
  const color = disabled ? 'rgba(255,255,255,0.35)' : '#FFFFFF';
  return (
    <Pressable
      {...hitArea({ top: 12, bottom: 12 })}
      accessibilityRole="button"
      accessibilityLabel={label}
      disabled={disabled}
      style={pressFade(styles.button)}
      onPress={onPress}
    >
      {typeof icon === 'string' ? <Feather name={icon} size={22} color={color} /> : icon(color)}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 56,
    paddingHorizontal: 4,
    backgroundColor: 'rgba(0,0,0,0.6)',
  },
  texts: { flex: 1, minWidth: 0, gap: 1, paddingHorizontal: 4 },
  title: { color: '#FFFFFF', fontSize: 16, fontWeight: '600' },
  time: { color: 'rgba(255,255,255,0.7)', fontSize: 12 },
  button: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
});
