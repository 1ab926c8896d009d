import { StyleSheet } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { nativePushModule } from '@/session/native-push-module';
import { useBackPress } from '@/ui/back-press';
import { ModalWindow } from '@/ui/modal-window';
import type { CallWindowProps } from './call-window-props';

/**
 * Sheets and forms are windows of their own: a call that comes lies above them in one, too. The phone's own module shows
 * calls by itself, and finds one's own picture, and makes its small window, among the views of the app.
 */
export const CallWindow = nativePushModule ? AmongViews : AboveAll;

function AmongViews({ onMinimize, children }: CallWindowProps) {
  useBackPress(true, onMinimize);
  return children;
}

function AboveAll({ onMinimize, children }: CallWindowProps) {
  return (
    <ModalWindow label="Звонок" onRequestClose={onMinimize}>
      <GestureHandlerRootView style={StyleSheet.absoluteFill}>{children}</GestureHandlerRootView>
    </ModalWindow>
  );
}
