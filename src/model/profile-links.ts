import { settings } from '@/settings';

const hostOf = (address: string) => new URL(address).host.replace(/^www\./, '');
const escaped = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** For a regular expression: the hosts under which "/@name" is somebody's profile. */
export const PROFILE_HOSTS = [
  hostOf(settings.shortLinkSite),
  hostOf(settings.infoSite),
  ...settings.profileLinkHosts.filter(Boolean),
]
  .map(escaped)
  .join('|');
