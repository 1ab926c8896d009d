import * as Haptics from 'expo-haptics';

export type ImpactStyle = 'light' | 'medium' | 'heavy' | 'soft' | 'rigid';
export type NotifyType = 'success' | 'warning' | 'error';

// A device without a motor refuses; nothing is lost by that.
const ignore = () => {};

export function impact(style: ImpactStyle = 'light') {
  Haptics.impactAsync(style as Haptics.ImpactFeedbackStyle).catch(ignore);
}

export function selection() {
  Haptics.selectionAsync().catch(ignore);
}

export function notify(type: NotifyType) {
  Haptics.notificationAsync(type as Haptics.NotificationFeedbackType).catch(ignore);
}
