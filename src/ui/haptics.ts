import {
  clockTick,
  type ImpactStyle,
  impact,
  keyboardTap,
  type NotifyType,
  notify,
  selection,
} from '@/platform/haptics';

/** Gives light feedback for a tap or a minor event. */
export function hapticTap() {
  clockTick();
}

/** Gives feedback for a long press that has opened something. */
export function hapticLongPress() {
  keyboardTap();
}

const IMPACTS: readonly string[] = ['light', 'medium', 'heavy', 'rigid', 'soft'];
const NOTIFICATIONS: readonly string[] = ['success', 'warning', 'error'];

/**
 * Gives the feedback that a mini app requested. Unknown styles use the mildest one, unknown kinds do nothing.
 */
export function hapticMiniApp(kind: string, style: string) {
  if (kind === 'impact') impact(IMPACTS.includes(style) ? (style as ImpactStyle) : 'light');
  else if (kind === 'notification') notify(NOTIFICATIONS.includes(style) ? (style as NotifyType) : 'success');
  else if (kind === 'selection_change') selection();
}
