import { version } from '../../package.json';

export const platformKind: 'android' | 'web' | 'test' = 'test';

export const deviceManufacturer = 'Kestrup';
export const deviceModel = 'Test';
export const systemName = 'Node';
export const systemVersion = process.versions.node;
export const appVersion: string = version;
export const buildNumber = '';
export const applicationId = 'app.kestrup';

export function isIosStandalonePwa(): boolean {
  return false;
}

export function getDeviceTimezone(): string {
  return Intl.DateTimeFormat().resolvedOptions().timeZone;
}
