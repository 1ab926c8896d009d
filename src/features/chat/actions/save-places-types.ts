import type { MessageAttachment } from '@/model/contents/attachments';

/** Where files of messages can be kept outside the app. */
export interface SavePlace {
  label: string;
  done: string;
  takes(file: MessageAttachment): boolean;
  /** False when it did not work. */
  save(uri: string, file: { name: string; mime: string }): Promise<boolean>;
}
