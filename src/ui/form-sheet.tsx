import { type ReactNode, useState } from 'react';
import { Pressable, ScrollView, View } from 'react-native';
import { KeyboardAvoidingView } from 'react-native-keyboard-controller';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { SheetModal } from './bottom-sheet';
import { makeStyles } from './theme/make-styles';

interface FormSheetProps {
  visible: boolean;
  onClose(): void;
  grabber?: boolean;
  /** Begins afresh with each opening, and is drawn on while the sheet slides away. */
  children: ReactNode;
}

/** A sheet in which something is entered. It stays above a phone's keyboard, and scrolls where a window is low. */
export function FormSheet({ visible, onClose, grabber, children }: FormSheetProps) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const [opening, setOpening] = useState({ visible, number: 0 });
  if (visible !== opening.visible) {
    setOpening({ visible, number: visible ? opening.number + 1 : opening.number });
  }
  return (
    <SheetModal visible={visible} onRequestClose={onClose}>
      <KeyboardAvoidingView behavior="padding" style={styles.window}>
        <Pressable
          style={styles.window}
          accessibilityRole="button"
          accessibilityLabel="Закрыть"
          tabIndex={-1}
          onPress={onClose}
        />
        <View style={styles.sheet} accessibilityViewIsModal>
          {grabber ? <View style={styles.grabber} /> : null}
          <ScrollView
            key={opening.number}
            keyboardShouldPersistTaps="handled"
            contentContainerStyle={[styles.content, { paddingBottom: Math.max(bottom, 16) }]}
          >
            {children}
          </ScrollView>
        </View>
      </KeyboardAvoidingView>
    </SheetModal>
  );
}

const useStyles = makeStyles((colors) => ({
  window: { flex: 1 },
  sheet: {
    width: '100%',
    maxWidth: 520,
    flexShrink: 1,
    alignSelf: 'center',
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
    backgroundColor: colors.surface,
  },
  grabber: {
    width: 40,
    height: 4,
    alignSelf: 'center',
    marginTop: 8,
    borderRadius: 2,
    backgroundColor: colors.border,
  },
  content: { padding: 16 },
}));
