import { isOwnApiUrl } from '@/api/mini-apps-api';

/** Decides what a link in a mini app page does. */
export function getLinkAction(url: string): 'loads' | 'opens outside' | 'nothing' {
  if (/^(https:\/\/|about:)/i.test(url) || isOwnApiUrl(url)) return 'loads';
  return /^http:\/\//i.test(url) ? 'opens outside' : 'nothing';
}
