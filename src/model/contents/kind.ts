/** What lists, notifications, replies and the clipboard need to know about a kind of message. */
export interface Kind {
  /** Actions that make sense for this kind. The reader's permissions are checked elsewhere. */
  can: { edit: boolean; quote: boolean; forward: boolean; copy: boolean };
}

/** A kind stored as a tag and a JSON object in the text of its message. */
export interface TaggedKind<Value> extends Kind {
  /**
   * One space, a word, one space. Stored messages and other clients use these formats: changing a tag or what
   * follows it makes them unreadable.
   */
  tag: string;
  /** Returns null if the text contains something else. */
  parse(text: string): ParsedContent<Value> | null;
  /** Returns the text to forward to another chat, or null to forward only what the author typed. */
  encode(value: Value): string | null;
  /** Key under which the object holds what the author typed. An edit replaces that text. */
  textKey?: string;
  /** For kinds whose caption alone is not enough. */
  notification?(content: ParsedContent<Value>): NotificationTexts;
}

export interface ParsedContent<Value> {
  /** What the author typed, as markup, or the line that lists, notifications and quotes show instead. */
  caption: string | null;
  value: Value;
}

export interface NotificationTexts {
  /** Replaces the usual title, which names the sender. */
  title?: string;
  /** Null shows the sender's name. */
  body: string | null;
}
