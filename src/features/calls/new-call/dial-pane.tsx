import { ScrollView, Text, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { formatPhoneInput, isPlausiblePhone } from '@/model/phone';
import type { CallMedia } from '@/model/types/calls';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { DialPad, KEY_GAP } from './dial-pad';

const LARGEST_KEY = 72;
const SMALLEST_KEY = 48;
const GAP = 12;

/** The buttons are below the keys, or beside them on a phone in landscape. */
function usePaneMeasures() {
  const { width, height } = useWindowDimensions();
  const { top, bottom } = useSafeAreaInsets();
  const isLow = height < 500 && width > height;
  // Without the header and the texts. The rest is for four rows of keys, plus the buttons if they are below.
  const room = height - top - bottom - (isLow ? 140 : 230);
  const size = room / (isLow ? 4 : 5) - GAP;
  return { isLow, bottom, size: Math.max(SMALLEST_KEY, Math.min(LARGEST_KEY, size)) };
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
  const { isLow, bottom, size } = usePaneMeasures();
  const cannotCall = !isPlausiblePhone(number);
  const round = { disc: size, size: size * 0.38 };
  return (
    <ScrollView
      contentContainerStyle={[styles.pane, isLow && styles.lowPane, { paddingBottom: bottom + GAP }]}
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
      <View style={[styles.actions, isLow && styles.lowActions]}>
        <IconButton
          {...round}
          icon="phone"
          color={colors.onAccent}
          backgroundColor={colors.accent}
          label="Позвонить"
          busy={isBusy}
          disabled={cannotCall}
          onPress={() => onDial('AUDIO')}
        />
        <IconButton
          {...round}
          icon="video"
          label="Видеозвонок"
          disabled={cannotCall}
          onPress={isBusy ? undefined : () => onDial('VIDEO')}
        />
        {number ? (
          <IconButton
            {...round}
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
  lowPane: { flexDirection: 'row', alignItems: 'center', gap: KEY_GAP },
  hint: { flex: 1, color: colors.textSecondary, fontSize: 13, lineHeight: 18, textAlign: 'center' },
  keys: { gap: GAP },
  actions: { flexDirection: 'row', justifyContent: 'center', gap: KEY_GAP },
  lowActions: { flexDirection: 'column', gap: GAP },
}));
