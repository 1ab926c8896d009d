import { isOwnApiUrl } from '@/api/mini-apps-api';

/** Decides what a link in a mini app page does. */
export function getLinkAction(url: string): 'load' | 'open in browser' | 'ignore' {
  if (/^(https:\/\/|about:)/i.test(url) || isOwnApiUrl(url)) return 'load';
  return /^http:\/\//i.test(url) ? 'open in browser' : 'ignore';
}
