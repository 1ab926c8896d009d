import { useWindowDimensions, View, type ViewStyle } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import {
  getDefaultPanelHeight,
  getExpandedPanelHeight,
  type KeyboardSpaceProps,
} from './keyboard-space-props';

export const usePanelHeight = () => getDefaultPanelHeight(useWindowDimensions().height);

/** Browsers shrink the page itself for a keyboard: only the emoji panel needs space. */
export function KeyboardSpace(props: KeyboardSpaceProps) {
  const { barHeight, panelHeight, isPanelOpen, isExpanded, children } = props;
  const { height } = useWindowDimensions();
  const { top, bottom } = useSafeAreaInsets();
  if (!isPanelOpen) return <View style={{ height: bottom }} />;
  const expandedHeight = Math.max(panelHeight, getExpandedPanelHeight(height, top, barHeight));
  return (
    <View key="panel" style={[HEIGHT_TRANSITION, { height: isExpanded ? expandedHeight : panelHeight }]}>
      {children}
    </View>
  );
}

const HEIGHT_TRANSITION = { transitionProperty: 'height', transitionDuration: '260ms' } as ViewStyle;
