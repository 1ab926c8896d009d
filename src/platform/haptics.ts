import * as Haptics from 'expo-haptics';

export type ImpactStyle = 'light' | 'medium' | 'heavy' | 'soft' | 'rigid';
export type NotifyType = 'success' | 'warning' | 'error';

// A device without a vibration motor rejects, which can be ignored.
const ignore = () => {};

export function impact(style: ImpactStyle = 'light') {
  Haptics.impactAsync(style as Haptics.ImpactFeedbackStyle).catch(ignore);
}

/** Feels like the hands of a clock being set. */
export function clockTick() {
  Haptics.performAndroidHapticsAsync(Haptics.AndroidHaptics.Clock_Tick).catch(ignore);
}

/** Feels like a key of the system keyboard. */
export function keyboardTap() {
  Haptics.performAndroidHapticsAsync(Haptics.AndroidHaptics.Keyboard_Tap).catch(ignore);
}

export function selection() {
  Haptics.selectionAsync().catch(ignore);
}

export function notify(type: NotifyType) {
  Haptics.notificationAsync(type as Haptics.NotificationFeedbackType).catch(ignore);
}
