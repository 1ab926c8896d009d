import { isOwnApiUrl } from '@/api/mini-apps-api';

/** What becomes of a link in the page of a mini app. */
export function navigationOf(url: string): 'loads' | 'opens outside' | 'nothing' {
  if (/^(https:\/\/|about:)/i.test(url) || isOwnApiUrl(url)) return 'loads';
  return /^http:\/\//i.test(url) ? 'opens outside' : 'nothing';
}
