import Feather from '@expo/vector-icons/Feather';
import { Pressable } from 'react-native';
import type { CallMedia } from '@/model/types/calls';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

export const MEDIA_BUTTON_SIZE = 40;

export interface CallMediaButtonProps {
  media: CallMedia;
  /** Name of the person it calls. */
  name: string;
  onPress(): void;
}

/** Call button at the end of a person's row. */
export function CallMediaButton({ media, name, onPress }: CallMediaButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const isVideo = media === 'VIDEO';
  return (
    <Pressable
      style={pressFill(styles.button, colors.fillSubtle)}
      accessibilityRole="button"
      accessibilityLabel={`${isVideo ? 'Видеозвонок' : 'Позвонить'}: ${name}`}
      onPress={onPress}
    >
      <Feather name={isVideo ? 'video' : 'phone'} size={20} color={colors.accent} />
    </Pressable>
  );
}

const useStyles = makeStyles(() => ({
  button: {
    width: MEDIA_BUTTON_SIZE,
    height: MEDIA_BUTTON_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: MEDIA_BUTTON_SIZE / 2,
  },
}));
