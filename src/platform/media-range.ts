import type { MediaProxyRequest } from './media-proxy-types';

/** Players request one range at a time. Anything else counts as a request for the whole file. */
export function parseRange(
  header: string | null | undefined,
): Pick<MediaProxyRequest, 'rangeStart' | 'rangeEnd'> {
  const [, start, end] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (start) return { rangeStart: Number(start), rangeEnd: end ? Number(end) : undefined };
  return end ? { rangeStart: -Number(end) } : {};
}
