import { settings } from '@/settings';

const hostOf = (address: string) => new URL(address).host.replace(/^www\./, '');
const escaped = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** Hosts on which "/@name" is a profile, for use in a regular expression. */
export const PROFILE_HOSTS = [
  hostOf(settings.shortLinkSite),
  hostOf(settings.infoSite),
  ...settings.profileLinkHosts.filter(Boolean),
]
  .map(escaped)
  .join('|');
