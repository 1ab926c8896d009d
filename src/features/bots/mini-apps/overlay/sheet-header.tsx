import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';
import { MINI_APP_HEADER_HEIGHT } from './sheet-geometry';

interface SheetHeaderProps {
  title: string;
  color: string;
  titleColor: string;
  left: ReactNode;
  right?: ReactNode;
  /** Shows that the sheet can be dragged. */
  hasGrabber?: boolean;
}

export function SheetHeader({ title, color, titleColor, left, right, hasGrabber }: SheetHeaderProps) {
  const styles = useStyles();
  return (
    <View style={[styles.header, { backgroundColor: color }]}>
      {hasGrabber ? <Grabber /> : null}
      <View style={styles.titleContainer}>
        <Text style={[styles.title, { color: titleColor }]} numberOfLines={1} accessibilityRole="header">
          {title}
        </Text>
      </View>
      {left}
      {right}
    </View>
  );
}

export function Grabber() {
  return <View style={useStyles().grabber} />;
}

const useStyles = makeStyles((colors) => ({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    height: MINI_APP_HEADER_HEIGHT,
    paddingHorizontal: 12,
  },
  titleContainer: {
    ...StyleSheet.absoluteFill,
    justifyContent: 'center',
    paddingHorizontal: 100,
    pointerEvents: 'none',
  },
  title: { fontSize: 15, lineHeight: 20, fontWeight: '600', textAlign: 'center' },
  grabber: {
    position: 'absolute',
    top: 5,
    left: '50%',
    width: 36,
    height: 4,
    marginLeft: -18,
    borderRadius: 2,
    backgroundColor: colors.tabBarInactive,
    pointerEvents: 'none',
  },
}));
