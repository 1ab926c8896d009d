import Feather from '@expo/vector-icons/Feather';
import { Text, View } from 'react-native';
import type { GlyphName } from '@/ui/glyphs';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

interface ComposerHeaderProps {
  icon: GlyphName;
  title: string;
  text?: string;
  onPressText?(): void;
  closeLabel: string;
  onClose(): void;
}

/** Displayed above the text: the message being replied to or edited. */
export function ComposerHeader(props: ComposerHeaderProps) {
  const { icon, title, text, onPressText, closeLabel, onClose } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.header}>
      <Feather name={icon} size={18} color={colors.accent} />
      <View style={styles.stripe} />
      <View style={styles.texts}>
        <Text style={styles.title} numberOfLines={1}>
          {title}
        </Text>
        {text ? (
          <Text
            style={styles.text}
            numberOfLines={1}
            accessibilityRole={onPressText && 'button'}
            onPress={onPressText}
          >
            {text}
          </Text>
        ) : null}
      </View>
      <IconButton
        icon="x"
        size={18}
        color={colors.textSecondary}
        keepsFocus
        hitSlop={10}
        label={closeLabel}
        onPress={onClose}
      />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 14,
    paddingTop: 8,
    paddingBottom: 2,
  },
  stripe: { alignSelf: 'stretch', width: 3, borderRadius: 2, backgroundColor: colors.accent },
  texts: { flex: 1, gap: 1 },
  title: { color: colors.accent, fontSize: 13, fontWeight: '600' },
  text: { color: colors.textSecondary, fontSize: 13 },
}));
