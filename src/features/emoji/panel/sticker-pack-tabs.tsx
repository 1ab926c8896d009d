import Feather from '@expo/vector-icons/Feather';
import { useRouter } from 'expo-router';
import type { ReactNode } from 'react';
import { Pressable, ScrollView } from 'react-native';
import { stickerFileUrl } from '@/api/stickers-api';
import type { StickerPack } from '@/model/types/stickers';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { StickerImage } from '../stickers/sticker-image';

interface StickerPackTabsProps {
  packs: StickerPack[];
  /** The section in view. */
  current: string;
  onJump(section: string): void;
}

/** Buttons that jump to the packs in the list below. */
export function StickerPackTabs({ packs, current, onJump }: StickerPackTabsProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const router = useRouter();
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={styles.strip}
      contentContainerStyle={styles.buttons}
    >
      <TabButton label="Добавить наборы" onPress={() => router.push('/stickers/settings')}>
        <Feather name="plus-circle" size={20} color={colors.textSecondary} />
      </TabButton>
      <TabButton label="Недавние" isCurrent={current === 'recent'} onPress={() => onJump('recent')}>
        <Feather name="clock" size={20} color={colors.textSecondary} />
      </TabButton>
      {packs.map(({ id, title, stickers: [first] }) =>
        first ? (
          <TabButton key={id} label={title} isCurrent={current === id} onPress={() => onJump(id)}>
            <StickerImage
              uri={stickerFileUrl(first.id)}
              mime={first.mime}
              style={styles.sticker}
              autoPlay={false}
            />
          </TabButton>
        ) : null,
      )}
    </ScrollView>
  );
}

interface TabButtonProps {
  label: string;
  isCurrent?: boolean;
  onPress(): void;
  children: ReactNode;
}

function TabButton({ label, isCurrent, onPress, children }: TabButtonProps) {
  const styles = useStyles();
  return (
    <Pressable
      {...keepFocusOnPress}
      accessibilityRole="button"
      accessibilityLabel={label}
      style={[styles.button, isCurrent && styles.current]}
      onPress={onPress}
    >
      {children}
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  strip: { flexGrow: 0, flexShrink: 0 },
  buttons: { gap: 4, paddingTop: 6, paddingHorizontal: 10 },
  button: { width: 36, height: 36, alignItems: 'center', justifyContent: 'center', borderRadius: 18 },
  current: { backgroundColor: colors.fillSubtle },
  sticker: { width: 26, height: 26 },
}));
