import { StyleSheet } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { nativePushModule } from '@/session/native-push-module';
import { useBackPress } from '@/ui/back-press';
import { ModalWindow } from '@/ui/modal-window';
import type { CallWindowProps } from './call-window-props';

/**
 * An open sheet or form is a modal and would cover an incoming call, so the call gets a modal too. Not with
 * the native module: it shows incoming calls itself, and for picture-in-picture it finds the self-view only
 * among the app's own views.
 */
export const CallWindow = nativePushModule ? InlineWindow : TopmostWindow;

function InlineWindow({ onMinimize, children }: CallWindowProps) {
  useBackPress(true, onMinimize);
  return children;
}

function TopmostWindow({ onMinimize, children }: CallWindowProps) {
  return (
    <ModalWindow label="Звонок" onRequestClose={onMinimize}>
      <GestureHandlerRootView style={StyleSheet.absoluteFill}>{children}</GestureHandlerRootView>
    </ModalWindow>
  );
}
