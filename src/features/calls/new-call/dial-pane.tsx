import { ScrollView, Text, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { formatPhoneInput, isPlausiblePhone } from '@/model/phone';
import type { CallMedia } from '@/model/types/calls';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { DialPad, KEY_GAP } from './dial-pad';

const MAX_KEY_SIZE = 72;
const MIN_KEY_SIZE = 48;
const GAP = 12;

/** The buttons are below the keys, or beside them on a phone in landscape. */
function usePaneLayout() {
  const { width, height } = useWindowDimensions();
  const { top, bottom } = useSafeAreaInsets();
  const isLandscape = height < 500 && width > height;
  const headerAndTextHeight = isLandscape ? 140 : 230;
  const rowCount = isLandscape ? 4 : 5; // four rows of keys, and the buttons if they are below
  const size = (height - top - bottom - headerAndTextHeight) / rowCount - GAP;
  return { isLandscape, bottom, size: Math.max(MIN_KEY_SIZE, Math.min(MAX_KEY_SIZE, size)) };
}

interface DialPaneProps {
  number: string;
  isBusy: boolean;
  onChange(number: string): void;
  onDial(media: CallMedia): void;
}

export function DialPane({ number, isBusy, onChange, onDial }: DialPaneProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { isLandscape, bottom, size } = usePaneLayout();
  const cannotCall = !isPlausiblePhone(number);
  const buttonSize = { backgroundSize: size, size: size * 0.38 };
  return (
    <ScrollView
      contentContainerStyle={[
        styles.pane,
        isLandscape && styles.landscapePane,
        { paddingBottom: bottom + GAP },
      ]}
      keyboardShouldPersistTaps="handled"
    >
      <Text style={styles.hint}>
        Позвонить можно только тем, кто уже зарегистрирован. Если номера нет у нас — вы услышите «Занято».
      </Text>
      <View style={styles.keys}>
        <DialPad
          size={size}
          disabled={isBusy}
          onPressKey={(key) => onChange(formatPhoneInput(number + key))}
        />
      </View>
      <View style={[styles.actions, isLandscape && styles.landscapeActions]}>
        <IconButton
          {...buttonSize}
          icon="phone"
          color={colors.onAccent}
          backgroundColor={colors.accent}
          label="Позвонить"
          busy={isBusy}
          disabled={cannotCall}
          onPress={() => onDial('AUDIO')}
        />
        <IconButton
          {...buttonSize}
          icon="video"
          label="Видеозвонок"
          disabled={cannotCall}
          onPress={isBusy ? undefined : () => onDial('VIDEO')}
        />
        {number ? (
          <IconButton
            {...buttonSize}
            icon="delete"
            label="Стереть"
            keepsFocus
            onPress={() => onChange(formatPhoneInput(number.slice(0, -1), number))}
            onLongPress={() => onChange('')}
          />
        ) : (
          <View style={{ width: size, height: size }} />
        )}
      </View>
    </ScrollView>
  );
}

const useStyles = makeStyles((colors) => ({
  pane: { flexGrow: 1, gap: GAP, paddingTop: GAP, paddingHorizontal: 16 },
  landscapePane: { flexDirection: 'row', alignItems: 'center', gap: KEY_GAP },
  hint: { flex: 1, color: colors.textSecondary, fontSize: 13, lineHeight: 18, textAlign: 'center' },
  keys: { gap: GAP },
  actions: { flexDirection: 'row', justifyContent: 'center', gap: KEY_GAP },
  landscapeActions: { flexDirection: 'column', gap: GAP },
}));
