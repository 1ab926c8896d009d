import type { ReactNode } from 'react';
import { Pressable, type PressableProps, View, type ViewProps } from 'react-native';
import { type PointerPosition, rightClick } from '@/ui/pointer';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CallMediaButton, type CallMediaButtonProps, MEDIA_BUTTON_SIZE } from './call-media-button';

const EDGE_PADDING = 16;

interface CallRowProps extends Pick<PressableProps, 'onPress' | 'onLongPress'> {
  /** Gap between all elements of the row. */
  gap: number;
  rowStyle: { minHeight?: number; paddingVertical: number };
  onRightClick?(position: PointerPosition): void;
  /** At the end of the row. */
  buttons: CallMediaButtonProps[];
  children: ReactNode;
}

/**
 * Tapping anywhere on the row starts a call. The buttons are overlaid, not nested, because HTML does not
 * allow buttons inside buttons.
 */
export function CallRow({ gap, rowStyle, onRightClick, buttons, children, ...pressProps }: CallRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const paddingRight = EDGE_PADDING + buttons.length * (MEDIA_BUTTON_SIZE + gap);
  return (
    <View {...(rightClick(onRightClick) as ViewProps)}>
      <Pressable
        {...pressProps}
        style={pressFill([styles.row, rowStyle, { gap, paddingRight }], colors.fillSubtle)}
        accessibilityRole="button"
        accessibilityHint="Позвонить"
      >
        {children}
      </Pressable>
      <View style={[styles.buttons, { gap }]}>
        {buttons.map((button) => (
          <CallMediaButton key={button.media} {...button} />
        ))}
      </View>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  row: { flexDirection: 'row', alignItems: 'center', paddingLeft: EDGE_PADDING },
  buttons: {
    position: 'absolute',
    top: 0,
    right: EDGE_PADDING,
    bottom: 0,
    flexDirection: 'row',
    alignItems: 'center',
    pointerEvents: 'box-none',
  },
}));
