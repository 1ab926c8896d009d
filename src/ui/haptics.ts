import {
  clockTick,
  type ImpactStyle,
  impact,
  keyboardTap,
  type NotifyType,
  notify,
  selection,
} from '@/platform/haptics';

/** A light touch for a press or an event that deserves one. */
export function hapticTap() {
  clockTick();
}

/** A long press has opened something. */
export function hapticLongPress() {
  keyboardTap();
}

const IMPACTS: readonly string[] = ['light', 'medium', 'heavy', 'rigid', 'soft'];
const NOTICES: readonly string[] = ['success', 'warning', 'error'];

/** What a mini app asks for; unknown styles give the mildest, unknown kinds nothing. */
export function hapticMiniApp(kind: string, style: string) {
  if (kind === 'impact') impact(IMPACTS.includes(style) ? (style as ImpactStyle) : 'light');
  else if (kind === 'notification') notify(NOTICES.includes(style) ? (style as NotifyType) : 'success');
  else if (kind === 'selection_change') selection();
}
