import { settings } from '@/settings';

const getHost = (address: string) => new URL(address).host.replace(/^www\./, '');
const escapeRegExp = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** Hosts on which "/@name" is a profile, for use in a regular expression. */
export const PROFILE_HOSTS = [
  getHost(settings.shortLinkSite),
  getHost(settings.infoSite),
  ...settings.profileLinkHosts.filter(Boolean),
]
  .map(escapeRegExp)
  .join('|');
