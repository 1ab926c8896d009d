export type { AttachmentKind, MessageAttachment, OutgoingAttachment } from '../contents/attachments';
