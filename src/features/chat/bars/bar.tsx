import type { ReactNode } from 'react';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { makeStyles } from '@/ui/theme/make-styles';
import { useResetComposerHeight } from './floating-composer';

/** The bar below the timeline when there is no composer. */
export function Bar({ children }: { children: ReactNode }) {
  useResetComposerHeight();
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  return <View style={[styles.bar, { paddingBottom: bottom + 10 }]}>{children}</View>;
}

const useStyles = makeStyles((colors) => ({
  bar: { paddingTop: 10, borderTopWidth: 1, borderTopColor: colors.border, backgroundColor: colors.surface },
}));
