import type { MiniAppSession } from '@/model/types/bots';
import { miniAppThemeParams } from './theme-params';

const PROTOCOL_VERSION = '8.0';
/** Pages draw themselves by it; browsers are no exception. */
const PLATFORM = 'android';

/** The page finds what it needs to begin with behind the "#", which no server sees. */
export function buildLaunchUrl({ url, initData, startParam }: MiniAppSession): string {
  const parameters = {
    Data: initData,
    Version: PROTOCOL_VERSION,
    Platform: PLATFORM,
    ThemeParams: JSON.stringify(miniAppThemeParams()),
    ...(startParam ? { StartParam: startParam } : null),
  };
  // Pages made for the published protocol read the first names, ours the second.
  const pairs = ['tgWebApp', 'kpWebApp'].flatMap((prefix) =>
    Object.entries(parameters).map(([name, value]) => [prefix + name, value]),
  );
  return `${url}${url.includes('#') ? '&' : '#'}${new URLSearchParams(pairs)}`;
}
