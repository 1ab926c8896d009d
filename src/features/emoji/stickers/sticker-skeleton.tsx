import Animated from 'react-native-reanimated';
import { makeStyles } from '@/ui/theme/make-styles';
import { usePulse } from '@/ui/use-pulse';

/** Pulsing placeholder until a sticker has loaded. */
export function StickerSkeleton() {
  const styles = useStyles();
  return <Animated.View aria-hidden pointerEvents="none" style={[styles.shape, usePulse()]} />;
}

const useStyles = makeStyles((colors) => ({
  shape: {
    position: 'absolute',
    top: '10%',
    right: '10%',
    bottom: '10%',
    left: '10%',
    borderRadius: 14,
    backgroundColor: colors.border,
  },
}));
