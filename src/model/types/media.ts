/** An image file on this device, with its size in pixels. */
export interface ImageFile {
  uri: string;
  width: number;
  height: number;
}

/** An image or video that was picked from the gallery or just taken, to be added to a message. */
export interface PickedMedia {
  uri: string;
  mime: string;
  name: string;
  kind: 'image' | 'video';
  /** In pixels. Null if the gallery does not know them, absent for recorded videos. */
  width?: number | null;
  height?: number | null;
}

/** An image or video in the device's gallery. */
export interface GalleryItem extends PickedMedia {
  id: string;
  durationSeconds: number | null;
}

/** Coordinates and widths are in pixels of the image at that step. */
export interface EditStroke {
  tool: 'pen' | 'arrow' | 'blur';
  color: string;
  width: number;
  points: { x: number; y: number }[];
}

/** One step of an edited image. Immutable: each edit creates a new one, and the old ones are the history. */
export interface EditState extends ImageFile {
  /** The same image, blurred. Null if it could not be created, which disables blurring. */
  blurUri: string | null;
  strokes: EditStroke[];
}

/** A square part of an image in two sizes, as data URLs. */
export interface AvatarSet {
  avatar: string;
  avatarFull: string;
}

/** What a viewer offers for the image or video of a message. Absent actions are not offered. */
export interface MediaViewerActions {
  messageId?: string | null;
  chatId?: string;
  canDelete: boolean;
  senderName?: string | null;
  createdAt?: string | null;
  caption?: string;
  onReply?(): void;
  onReplyText?(text: string): void;
  onReplyVoice?(uri: string, waveform: number[], durationSeconds: number): void;
  onDelete?(): void;
  onForward?(): void;
  onReact?(emoji: string): void;
  onSendEdited?(image: ImageFile, caption: string): void;
  ownReactionEmoji?: string | null;
  /** Reactions to this one image of several. */
  imageReactions?: { emoji: string; count: number; isOwn: boolean }[];
}
