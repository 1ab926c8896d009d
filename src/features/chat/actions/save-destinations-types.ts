import type { MessageAttachment } from '@/model/contents/attachments';

/** A place outside the app where files from messages can be saved. */
export interface SaveDestination {
  label: string;
  successText: string;
  accepts(file: MessageAttachment): boolean;
  /** Returns false on failure. */
  save(uri: string, file: { name: string; mime: string }): Promise<boolean>;
}
