import type { MiniAppSession } from '@/model/types/bots';
import { miniAppThemeParams } from './theme-params';

const PROTOCOL_VERSION = '8.0';
/** Also sent by browsers, because pages choose their layout by this value. */
const PLATFORM = 'android';

/** Puts the launch parameters behind the "#", which is never sent to a server. */
export function buildLaunchUrl({ url, initData, startParam }: MiniAppSession): string {
  const parameters = {
    Data: initData,
    Version: PROTOCOL_VERSION,
    Platform: PLATFORM,
    ThemeParams: JSON.stringify(miniAppThemeParams()),
    ...(startParam ? { StartParam: startParam } : null),
  };
  // Pages written for the published protocol read the first prefix, ours the second.
  const pairs = ['tgWebApp', 'kpWebApp'].flatMap((prefix) =>
    Object.entries(parameters).map(([name, value]) => [prefix + name, value]),
  );
  return `${url}${url.includes('#') ? '&' : '#'}${new URLSearchParams(pairs)}`;
}
