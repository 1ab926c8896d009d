import Feather from '@expo/vector-icons/Feather';
import { useEffect, useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { hasOtherCamera } from '@/platform/webrtc';
import { useCallStore } from '@/store/call-store';
import type { GlyphName } from '@/ui/glyphs';
import { hitArea } from '@/ui/hit-area';
import { pressFade } from '@/ui/press-fill';
import { flipCamera, setMinimized } from '../call-service';
import { canBeMinimized, isVideoLayout } from './call-looks';
import { callStatusText } from './call-texts';
import { useCallClock } from './use-call-clock';

/** Who it is, and how far the call has come. */
export function CallHeader() {
  const { top } = useSafeAreaInsets();
  const name = useCallStore((state) => state.peer?.name);
  const mayMinimize = useCallStore(canBeMinimized);
  const mayFlip = useMayFlip();
  return (
    <View style={[styles.header, { paddingTop: top + 8 }]}>
      {mayMinimize ? (
        <HeaderButton icon="chevron-down" label="Свернуть звонок" onPress={() => setMinimized(true)} />
      ) : (
        <View style={styles.button} />
      )}
      <View style={styles.texts}>
        <Text style={styles.name} numberOfLines={1} accessibilityRole="header">
          {name || 'Звонок'}
        </Text>
        <Status />
      </View>
      {mayFlip ? (
        <HeaderButton icon="refresh-cw" label="Сменить камеру" onPress={flipCamera} />
      ) : (
        <View style={styles.button} />
      )}
    </View>
  );
}

/** Asked while the camera is on: browsers tell nobody else of them all. */
function useMayFlip(): boolean {
  const isOn = useCallStore((state) => isVideoLayout(state) && state.videoEnabled);
  const [hasOther, setOther] = useState(false);
  useEffect(() => {
    if (isOn) void hasOtherCamera().then(setOther, () => setOther(false));
  }, [isOn]);
  return isOn && hasOther;
}

function Status() {
  const now = useCallClock();
  const text = useCallStore((state) => callStatusText(state, now));
  const isTimer = useCallStore((state) => state.phase === 'active' && state.connectedAt !== null);
  return (
    <Text style={styles.status} numberOfLines={3} accessibilityLiveRegion={isTimer ? 'none' : 'polite'}>
      {text}
    </Text>
  );
}

interface HeaderButtonProps {
  icon: GlyphName;
  label: string;
  onPress(): void;
}

function HeaderButton({ icon, label, onPress }: HeaderButtonProps) {
  return (
    <Pressable
      {...hitArea(12)}
      style={pressFade([styles.button, styles.disc])}
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={onPress}
    >
      <Feather name={icon} size={20} color="#FFFFFF" />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  header: { flexDirection: 'row', gap: 12, paddingHorizontal: 16 },
  button: { width: 40, height: 40, alignItems: 'center', justifyContent: 'center' },
  disc: { borderRadius: 20, backgroundColor: 'rgba(0,0,0,0.35)' },
  texts: { flex: 1, alignItems: 'center', gap: 2, minWidth: 0 },
  name: { maxWidth: '100%', color: '#FFFFFF', fontSize: 20, lineHeight: 26, fontWeight: '600' },
  status: {
    maxWidth: 360,
    color: 'rgba(255,255,255,0.78)',
    fontSize: 15,
    lineHeight: 20,
    textAlign: 'center',
    fontVariant: ['tabular-nums'],
  },
});
