import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { hasOtherCamera } from '@/platform/webrtc';
import { useCallStore } from '@/store/call-store';
import { IconButton } from '@/ui/icon-button';
import { flipCamera, setMinimized } from '../call-service';
import { canBeMinimized, isVideoLayout } from './call-selectors';
import { formatCallStatus } from './call-texts';
import { useCallClock } from './use-call-clock';

/** The other person's name and the state of the call. */
export function CallHeader() {
  const { top } = useSafeAreaInsets();
  const name = useCallStore((state) => state.peer?.name);
  const canMinimize = useCallStore(canBeMinimized);
  const canFlipCamera = useCanFlipCamera();
  return (
    <View style={[styles.header, { paddingTop: top + 8 }]}>
      {canMinimize ? (
        <IconButton
          icon="chevron-down"
          color="#FFFFFF"
          backgroundSize={40}
          backgroundColor="rgba(0,0,0,0.35)"
          hitSlop={12}
          label="Свернуть звонок"
          onPress={() => setMinimized(true)}
        />
      ) : (
        <View style={styles.buttonPlaceholder} />
      )}
      <View style={styles.texts}>
        <Text style={styles.name} numberOfLines={1} accessibilityRole="header">
          {name || 'Звонок'}
        </Text>
        <Status />
      </View>
      {canFlipCamera ? (
        <IconButton
          icon="refresh-cw"
          color="#FFFFFF"
          backgroundSize={40}
          backgroundColor="rgba(0,0,0,0.35)"
          hitSlop={12}
          label="Сменить камеру"
          onPress={flipCamera}
        />
      ) : (
        <View style={styles.buttonPlaceholder} />
      )}
    </View>
  );
}

/** Checked while the camera is on: before that, browsers do not list all cameras. */
function useCanFlipCamera(): boolean {
  const isCameraOn = useCallStore((state) => isVideoLayout(state) && state.videoEnabled);
  const [hasSecondCamera, setHasSecondCamera] = useState(false);
  useEffect(() => {
    if (isCameraOn) void hasOtherCamera().then(setHasSecondCamera, () => setHasSecondCamera(false));
  }, [isCameraOn]);
  return isCameraOn && hasSecondCamera;
}

function Status() {
  const now = useCallClock();
  const text = useCallStore((state) => formatCallStatus(state, now));
  const isTimer = useCallStore((state) => state.phase === 'active' && state.connectedAt !== null);
  return (
    <Text style={styles.status} numberOfLines={3} accessibilityLiveRegion={isTimer ? 'none' : 'polite'}>
      {text}
    </Text>
  );
}

const styles = StyleSheet.create({
  header: { flexDirection: 'row', gap: 12, paddingHorizontal: 16 },
  buttonPlaceholder: { width: 40, height: 40 },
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
