import * as Haptics from 'expo-haptics';

export type ImpactStyle = 'light' | 'medium' | 'heavy' | 'soft' | 'rigid';
export type NotifyType = 'success' | 'warning' | 'error';

// A device without a motor refuses; nothing is lost by that.
const ignore = () => {};

export function impact(style: ImpactStyle = 'light') {
  Haptics.impactAsync(style as Haptics.ImpactFeedbackStyle).catch(ignore);
}

/** As the hands of a clock that is set. */
export function clockTick() {
  Haptics.performAndroidHapticsAsync(Haptics.AndroidHaptics.Clock_Tick).catch(ignore);
}

/** As a key of the system's keyboard. */
export function keyboardTap() {
  Haptics.performAndroidHapticsAsync(Haptics.AndroidHaptics.Keyboard_Tap).catch(ignore);
}

export function selection() {
  Haptics.selectionAsync().catch(ignore);
}

export function notify(type: NotifyType) {
  Haptics.notificationAsync(type as Haptics.NotificationFeedbackType).catch(ignore);
}
