import { version } from '../../package.json';

export const platformKind: 'android' | 'web' | 'test' = 'web';

const SYSTEMS: [RegExp, string][] = [
  [/Android/, 'Android'],
  [/iPhone|iPad/, 'iOS'],
  [/Windows/, 'Windows'],
  [/Mac OS X/, 'macOS'],
  [/CrOS/, 'ChromeOS'],
  [/Linux/, 'Linux'],
];
// The order matters: most browsers also name the ones they are based on.
const BROWSERS: [RegExp, string][] = [
  [/YaBrowser/, 'Yandex Browser'],
  [/Edg\//, 'Edge'],
  [/OPR\//, 'Opera'],
  [/Firefox\//, 'Firefox'],
  [/Chrome\//, 'Chrome'],
  [/Safari\//, 'Safari'],
];

function matchUserAgent(table: [RegExp, string][]): string {
  return table.find(([pattern]) => pattern.test(navigator.userAgent))?.[1] ?? '';
}

export const deviceManufacturer = '';
// iPads claim to be Macs, which have no touchscreen.
const isIpad = navigator.userAgent.includes('Macintosh') && navigator.maxTouchPoints > 0;
export const systemName = isIpad ? 'iOS' : matchUserAgent(SYSTEMS);
/** With the system, because many people use the same browser on several devices. */
export const deviceModel = [matchUserAgent(BROWSERS), systemName].filter(Boolean).join(' на ');
export const systemVersion = '';
export const appVersion: string = version;
export const buildNumber = '';
export const applicationId = '';

/** Started from the home screen of an iPhone, where the system's home indicator overlaps the page. */
export function isIosStandalonePwa(): boolean {
  return (navigator as { standalone?: boolean }).standalone === true;
}

export function getDeviceTimezone(): string {
  return Intl.DateTimeFormat().resolvedOptions().timeZone;
}
