import type { DeviceSession } from '@/api/auth-service';
import { serverNow } from '@/core/clock';

const DESKTOP_PREFIX = 'Kestrup Desktop';
const DESKTOP_SYSTEMS = ['Windows', 'macOS', 'Linux'] as const;

export type DesktopSystem = (typeof DESKTOP_SYSTEMS)[number] | 'unknown';

/** Returns the operating system of a desktop session, based on its name, or null for other devices. */
export function desktopSystem(name: string | null | undefined): DesktopSystem | null {
  if (!name?.startsWith(DESKTOP_PREFIX)) return null;
  const systemName = name.slice(DESKTOP_PREFIX.length).trim();
  return DESKTOP_SYSTEMS.find((system) => system === systemName) ?? 'unknown';
}

const PLATFORM_LABELS: Record<string, string> = { ios: 'iOS', android: 'Android', web: 'Веб' };

export function devicePlatformLabel(platform: string | null | undefined): string {
  return PLATFORM_LABELS[platform ?? ''] ?? 'Устройство';
}

export function deviceDisplayName({ model, name, platform }: DeviceSession): string {
  return model || name || devicePlatformLabel(platform);
}

export function deviceSystemLabel({ name, platform }: DeviceSession): string {
  const system = desktopSystem(name);
  if (system === 'unknown') return 'Компьютер';
  return system ?? devicePlatformLabel(platform);
}

/** A glyph of the Material Design Icons set and the colour of its badge. */
export interface DeviceStyle {
  glyph: 'android' | 'apple' | 'linux' | 'microsoft-windows' | 'monitor' | 'web';
  color: string;
}

const APPLE: DeviceStyle = { glyph: 'apple', color: '#7D7D85' };

export function devicePlatformStyle({ platform, name, model }: DeviceSession): DeviceStyle {
  const system = desktopSystem(name);
  if (platform === 'android') return { glyph: 'android', color: '#4CAF50' };
  if (platform === 'ios' || system === 'macOS') return APPLE;
  if (system === 'Linux') return { glyph: 'linux', color: '#E5A50A' };
  if (system === 'Windows') return { glyph: 'microsoft-windows', color: '#1E9BE8' };
  if (system === 'unknown') {
    return model?.toLowerCase().includes('mac') ? APPLE : { glyph: 'monitor', color: '#1E9BE8' };
  }
  if (platform === 'web') return { glyph: 'web', color: '#F08A24' };
  return { glyph: 'monitor', color: '#7D7D85' };
}

/** Returns "Kestrup", the kind of client and its version, as far as they are known. */
export function deviceProductLine({ name, platform, appVersion }: DeviceSession): string | null {
  const client = getClientLabel(desktopSystem(name), platform);
  if (!client && !appVersion) return null;
  return ['Kestrup', client, appVersion].filter(Boolean).join(' ');
}

function getClientLabel(system: DesktopSystem | null, platform: DeviceSession['platform']): string | null {
  if (system === 'unknown') return 'Desktop';
  if (system) return `Desktop для ${system}`;
  return platform ? devicePlatformLabel(platform) : null;
}

/** Returns where and when the device was last seen. */
export function deviceStatusLine(
  device: DeviceSession,
  isThisDevice: boolean,
  now = new Date(serverNow()),
): string {
  const location = [device.lastSeenCity, device.lastSeenCountry].filter(Boolean).join(', ');
  return [location, isThisDevice ? 'в сети' : formatLastSeen(device.lastSeenAt, now)]
    .filter(Boolean)
    .join(' • ');
}

function formatLastSeen(lastSeenAt: string | null | undefined, now: Date): string {
  if (!lastSeenAt) return 'давно не заходил(а)';
  const seen = new Date(lastSeenAt);
  const time = seen.toLocaleTimeString('ru-RU', { hour: '2-digit', minute: '2-digit' });
  if (seen.toDateString() === now.toDateString()) return `был(а) сегодня в ${time}`;
  return `был(а) ${seen.toLocaleDateString('ru-RU', { day: 'numeric', month: 'long' })} в ${time}`;
}
