import { asLabel } from '@/model/contents/values';
import { ifToldOrNull, isText, type ReadRecord, readOne, recordReader } from '@/model/readers/reader';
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

export const readLinkPreview: ReadRecord<LinkPreview> = recordReader(
  {},
  {
    title: asLabel,
    description: asLabel,
    imageUrl: ifToldOrNull(isText),
    siteName: asLabel,
    videoProvider: ifToldOrNull(isText),
  },
);

export async function fetchLinkPreview(link: string): Promise<LinkPreview> {
  const answer = await apiClient.get(`/link-previews?url=${encodeURIComponent(link)}`, AUTH);
  return readOne(answer, readLinkPreview);
}
