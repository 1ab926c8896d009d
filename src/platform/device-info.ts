import * as Application from 'expo-application';
import * as Device from 'expo-device';

export const platformKind: 'android' | 'web' | 'test' = 'android';

export const deviceManufacturer = Device.manufacturer ?? '';
export const deviceModel = Device.modelName ?? '';
export const systemName = Device.osName ?? 'Android';
export const systemVersion = Device.osVersion ?? '';
export const appVersion = Application.nativeApplicationVersion ?? '';
export const buildNumber = Application.nativeBuildVersion ?? '';
export const applicationId = Application.applicationId ?? '';

export function isIosStandalonePwa(): boolean {
  return false;
}

export function getDeviceTimezone(): string {
  return Intl.DateTimeFormat().resolvedOptions().timeZone;
}
