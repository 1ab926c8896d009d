/** A picture in a file of this device, with its size in pixels. */
export interface PictureFile {
  uri: string;
  width: number;
  height: number;
}

/** A picture or video picked from the gallery or taken just now, on its way into a message. */
export interface PickedMedia {
  uri: string;
  mime: string;
  name: string;
  kind: 'image' | 'video';
  /** In pixels. Null when the gallery does not know them, absent on recorded videos. */
  width?: number | null;
  height?: number | null;
}

/** A picture or video of the device's gallery. */
export interface GalleryItem extends PickedMedia {
  id: string;
  durationSeconds: number | null;
}

/** Coordinates and widths are pixels of the picture as it is at that step. */
export interface EditStroke {
  tool: 'pen' | 'arrow' | 'blur';
  color: string;
  width: number;
  points: { x: number; y: number }[];
}

/** One step of an edited picture. Never changed: each edit makes a new one, and the old ones are its history. */
export interface EditState extends PictureFile {
  /** The same picture, blurred. Null when it could not be made: there is no blur then. */
  blurUri: string | null;
  strokes: EditStroke[];
}

/** One square of a picture in two sizes, as addresses that hold the pictures themselves. */
export interface AvatarSet {
  avatar: string;
  avatarFull: string;
}

/** What a viewer offers beside the picture or video of a message. What is absent is not offered. */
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
  onSendEdited?(picture: PictureFile, caption: string): void;
  ownReactionEmoji?: string | null;
  /** To this one picture of several. */
  imageReactions?: { emoji: string; count: number; isOwn: boolean }[];
}
