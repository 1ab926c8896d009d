import { getAvatarColor } from '@/model/people';
import type { MiniAppSession } from '@/model/types/bots';
import { homeShortcut } from '@/platform/home-shortcut';

/** The user may leave the system dialog open forever. */
const PIN_TIMEOUT_MS = 5 * 60_000;

const shortcutId = (botUserId: string) => `miniapp_${botUserId}`;

export function canAddMiniAppToHomeScreen(): boolean {
  try {
    return homeShortcut?.isSupported() ?? false;
  } catch {
    return false;
  }
}

/** Returns "added", "unsupported", "unknown" or another status reported by the system. */
export async function getMiniAppHomeScreenStatus(botUserId: string): Promise<string> {
  if (!homeShortcut || !canAddMiniAppToHomeScreen()) return 'unsupported';
  return homeShortcut.getStatus(shortcutId(botUserId)).catch(() => 'unknown');
}

/** Returns whether the system dialog was opened. `onPinned` is called if the user agrees. */
export async function addMiniAppToHomeScreen(
  { botUserId, botName, botAvatarUri }: MiniAppSession,
  onPinned?: () => void,
): Promise<boolean> {
  if (!homeShortcut || !canAddMiniAppToHomeScreen()) return false;
  const id = shortcutId(botUserId);
  const stopWaiting = onPinned && waitForPin(id, onPinned);
  const wasRequested = await homeShortcut
    .requestPin({
      id,
      label: botName,
      uri: `kestrup://miniapp/${encodeURIComponent(botUserId)}`,
      iconUri: botAvatarUri,
      fallbackColor: getAvatarColor(botUserId),
      fallbackText: botName,
    })
    .catch(() => false);
  if (!wasRequested) stopWaiting?.();
  return wasRequested;
}

function waitForPin(shortcut: string, onPinned: () => void): () => void {
  const stop = () => {
    clearTimeout(timer);
    subscription?.remove();
  };
  const timer = setTimeout(() => stop(), PIN_TIMEOUT_MS);
  const subscription = homeShortcut?.addListener('onShortcutPinned', ({ id }) => {
    if (id !== shortcut) return;
    stop();
    onPinned();
  });
  return stop;
}
