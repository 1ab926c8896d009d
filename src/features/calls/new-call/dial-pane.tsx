import Feather from '@expo/vector-icons/Feather';
import { ActivityIndicator, Pressable, ScrollView, Text, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { formatPhoneInput, isPlausiblePhone } from '@/model/phone';
import type { CallMedia } from '@/model/types/calls';
import type { GlyphName } from '@/ui/glyphs';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { DialPad, KEY_GAP } from './dial-pad';

const LARGEST_KEY = 72;
const SMALLEST_KEY = 48;
const GAP = 12;

/** The buttons stand below the keys, or beside them where a phone lies on its side. */
function usePaneMeasures() {
  const { width, height } = useWindowDimensions();
  const { top, bottom } = useSafeAreaInsets();
  const isLow = height < 500 && width > height;
  // What stands above, and how many rows the rest is for.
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
  const { isLow, bottom, size } = usePaneMeasures();
  const cannotCall = !isPlausiblePhone(number);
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
        <RoundButton
          icon="phone"
          label="Позвонить"
          size={size}
          isBusy={isBusy}
          disabled={cannotCall || isBusy}
          isDimmed={cannotCall}
          isMain
          onPress={() => onDial('AUDIO')}
        />
        <RoundButton
          icon="video"
          label="Видеозвонок"
          size={size}
          disabled={cannotCall || isBusy}
          isDimmed={cannotCall}
          onPress={() => onDial('VIDEO')}
        />
        {number ? (
          <RoundButton
            icon="delete"
            label="Стереть"
            size={size}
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

interface RoundButtonProps {
  icon: GlyphName;
  label: string;
  size: number;
  isMain?: boolean;
  isBusy?: boolean;
  disabled?: boolean;
  isDimmed?: boolean;
  onPress(): void;
  onLongPress?(): void;
}

function RoundButton(props: RoundButtonProps) {
  const { icon, label, size, isMain, isBusy, disabled, isDimmed, onPress, onLongPress } = props;
  const { colors } = useTheme();
  const color = isMain ? colors.onAccent : colors.text;
  return (
    <Pressable
      style={pressFade([
        { width: size, height: size, borderRadius: size / 2, alignItems: 'center', justifyContent: 'center' },
        isMain && { backgroundColor: colors.accent },
        isDimmed && { opacity: 0.4 },
      ])}
      accessibilityRole="button"
      accessibilityLabel={label}
      disabled={disabled}
      onPress={onPress}
      onLongPress={onLongPress}
    >
      {isBusy ? (
        <ActivityIndicator color={color} />
      ) : (
        <Feather name={icon} size={size * 0.38} color={color} />
      )}
    </Pressable>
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
