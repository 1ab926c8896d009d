import Feather from '@expo/vector-icons/Feather';
import { type StyleProp, TextInput, View, type ViewStyle } from 'react-native';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

interface ReactionSearchFieldProps {
  value: string;
  onChangeText(text: string): void;
  style: StyleProp<ViewStyle>;
}

/** Lower than the field above other lists: it shares a small card with the reactions. */
export function ReactionSearchField({ value, onChangeText, style }: ReactionSearchFieldProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={[styles.field, style]}>
      <Feather name="search" size={15} color={colors.textSecondary} />
      <TextInput
        style={styles.input}
        value={value}
        onChangeText={onChangeText}
        placeholder="Поиск"
        placeholderTextColor={colors.textSecondary}
        accessibilityLabel="Поиск реакций"
        autoCapitalize="none"
        autoCorrect={false}
      />
      {value ? (
        <IconButton
          icon="x"
          size={16}
          color={colors.textSecondary}
          room={8}
          label="Очистить"
          onPress={() => onChangeText('')}
        />
      ) : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  field: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    marginHorizontal: 16,
    paddingHorizontal: 12,
    borderRadius: 22,
    backgroundColor: colors.searchField,
  },
  input: { flex: 1, minWidth: 0, paddingVertical: 8, color: colors.text, fontSize: 14, outlineWidth: 0 },
}));
