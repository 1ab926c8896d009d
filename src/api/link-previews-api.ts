import { asLabel } from '@/model/contents/values';
import { isText, optionalOrNull, parseOne, type RecordParser, recordParser } from '@/model/parsers/parser';
import { AUTH, apiClient } from '@/session/api-client';

/** What the server has found on the page behind a link. */
export interface LinkPreview {
  title?: string | null;
  description?: string | null;
  imageUrl?: string | null;
  siteName?: string | null;
  /** Set for videos only. */
  videoProvider?: string | null;
}

export const parseLinkPreview: RecordParser<LinkPreview> = recordParser(
  {},
  {
    title: asLabel,
    description: asLabel,
    imageUrl: optionalOrNull(isText),
    siteName: asLabel,
    videoProvider: optionalOrNull(isText),
  },
);

export async function fetchLinkPreview(link: string): Promise<LinkPreview> {
  const response = await apiClient.get(`/link-previews?url=${encodeURIComponent(link)}`, AUTH);
  return parseOne(response, parseLinkPreview);
}
