import { View } from 'react-native';
import { useKeyboardState } from 'react-native-keyboard-controller';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { fetchedLater } from '@/ui/fetched-later';
import { KeyboardRoom } from '@/ui/keyboard-room';
import { ModalWindow } from '@/ui/modal-window';
import { Outside } from '@/ui/outside';
import { makeStyles } from '@/ui/theme/make-styles';

const ReactionEmojiPicker = fetchedLater(() =>
  import('@/features/emoji/reactions/reaction-picker').then((file) => file.ReactionEmojiPicker),
);

interface ReactionSheetProps {
  onSelect(emoji: string): void;
  onClose(): void;
}

/** All reactions, above a viewer. */
export function ReactionSheet({ onSelect, onClose }: ReactionSheetProps) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const hasKeyboard = useKeyboardState((state) => state.isVisible);
  return (
    <ModalWindow label="Реакция" animationType="fade" onRequestClose={onClose}>
      <KeyboardRoom style={styles.window}>
        <Outside onPress={onClose} />
        <View style={[styles.sheet, { paddingBottom: 12 + (hasKeyboard ? 0 : bottom) }]}>
          <ReactionEmojiPicker onSelect={onSelect} />
        </View>
      </KeyboardRoom>
    </ModalWindow>
  );
}

const useStyles = makeStyles((colors) => ({
  window: { flex: 1, alignItems: 'center', justifyContent: 'flex-end', backgroundColor: 'rgba(0,0,0,0.3)' },
  sheet: {
    width: '100%',
    maxWidth: 480,
    height: 360,
    paddingTop: 8,
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
    backgroundColor: colors.surfaceElevated,
  },
}));
