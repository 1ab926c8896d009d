import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useCallStore } from '@/store/call-store';
import { isOver } from '@/tools/is-over';
import { acceptCall, declineCall, hangUp, toggleCamera, toggleMicrophone } from '../call-service';
import { AudioOutputButton } from './audio-output-button';
import { CallButton } from './call-button';
import { CALL_GREEN, CALL_RED } from './call-button-colors';
import { isVideoLayout } from './call-selectors';

/** «Завершить» appears in the place of «Ответить»: a double tap there must not end the call. */
const DOUBLE_TAP_MS = 500;

export function CallFooter() {
  const { bottom } = useSafeAreaInsets();
  const isIncoming = useCallStore((state) => state.phase === 'incoming');
  return (
    <View style={[styles.footer, { paddingBottom: bottom + 20 }]}>
      {isIncoming ? <IncomingCallButtons /> : <Controls />}
    </View>
  );
}

function IncomingCallButtons() {
  return (
    <View style={styles.answers}>
      <CallButton icon="phone-off" label="Отклонить" tint={CALL_RED} onPress={() => declineCall()} />
      <CallButton icon="phone" label="Ответить" tint={CALL_GREEN} onPress={() => void acceptCall()} />
    </View>
  );
}

function Controls() {
  const [answeredAt] = useState(() => (useCallStore.getState().direction === 'incoming' ? Date.now() : 0));
  const isVideo = useCallStore(isVideoLayout);
  const isCameraOn = useCallStore((state) => state.videoEnabled);
  const isMicOn = useCallStore((state) => state.micEnabled);
  const muteLabel = isMicOn ? 'Выкл. звук' : 'Вкл. звук';
  const commonProps = { compact: isVideo, disabled: useCallStore((state) => state.phase === 'ended') };
  return (
    <View style={isVideo ? styles.bar : styles.card}>
      <AudioOutputButton {...commonProps} />
      <CallButton
        {...commonProps}
        icon={isCameraOn ? 'video' : 'video-off'}
        label="Видео"
        onPress={() => void toggleCamera()}
      />
      <CallButton
        {...commonProps}
        icon={isMicOn ? 'mic' : 'mic-off'}
        label={isVideo ? 'Микрофон' : muteLabel}
        onPress={toggleMicrophone}
      />
      <CallButton
        {...commonProps}
        icon="phone-off"
        label="Завершить"
        tint={CALL_RED}
        onPress={() => isOver(answeredAt, DOUBLE_TAP_MS) && void hangUp()}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  footer: { alignItems: 'center', paddingHorizontal: 16, pointerEvents: 'box-none' },
  answers: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    width: '100%',
    maxWidth: 280,
    paddingVertical: 14, // same as the card, so that the photo stays in place
  },
  card: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    gap: 4,
    width: '100%',
    maxWidth: 420,
    paddingVertical: 14,
    paddingHorizontal: 12,
    borderRadius: 28,
    backgroundColor: 'rgba(255,255,255,0.1)',
  },
  bar: {
    flexDirection: 'row',
    gap: 16,
    padding: 10,
    borderRadius: 36,
    backgroundColor: 'rgba(16,23,32,0.78)',
  },
});
