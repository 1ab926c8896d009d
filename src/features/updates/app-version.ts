import {
  isFilled,
  isText,
  isTime,
  optional,
  orNull,
  parseOne,
  type RecordParser,
  recordParser,
} from '@/model/parsers/parser';
import { apiClient } from '@/session/api-client';

export interface AppVersionInfo {
  /** Dotted numbers. */
  version: string;
  publishedAt?: string;
  /** Download URL of the desktop application. */
  desktopUrl?: string;
}

const parseVersionInfo: RecordParser<AppVersionInfo> = recordParser(
  { version: orNull(isFilled) },
  { publishedAt: optional(isTime), desktopUrl: optional(isText) },
);

/** Returns the latest version available. */
export async function getServerAppVersion(): Promise<AppVersionInfo> {
  return parseOne(await apiClient.get('/app-version', { isAllowedInDecoyMode: true }), parseVersionInfo);
}

/** Compares the numbers between the dots; a missing one counts as 0. */
export function isNewerVersion(candidate: string, current: string): boolean {
  const parseNumbers = (version: string) => version.split('.').map((part) => Number.parseInt(part, 10) || 0);
  const newNumbers = parseNumbers(candidate);
  const currentNumbers = parseNumbers(current);
  for (let index = 0; index < Math.max(newNumbers.length, currentNumbers.length); index++) {
    const difference = (newNumbers[index] ?? 0) - (currentNumbers[index] ?? 0);
    if (difference !== 0) return difference > 0;
  }
  return false;
}

/** Only downloads over HTTPS are installed. */
export const isHttpsUrl = (address: string | null | undefined): address is string =>
  address?.startsWith('https://') ?? false;
