/** What the app knows of a kind of message, wherever one is listed, announced, answered or copied. */
export interface Kind {
  /** The actions that fit it. Whether the reader may do them is asked elsewhere. */
  can: { edit: boolean; quote: boolean; forward: boolean; copy: boolean };
}

/** A kind that travels as a tag and a JSON object in the text of its message. */
export interface TaggedKind<Value> extends Kind {
  /**
   * One space, a word, one space. Stored messages and other clients hold these forms: a change to a tag or to what
   * stands behind it makes them unreadable.
   */
  tag: string;
  /** Null when the text holds something else. */
  parse(text: string): OpenedContent<Value> | null;
  /** The text that goes on to another chat. Null: only what the author typed does. */
  encode(value: Value): string | null;
  /** The key under which the object keeps what the author typed: an edit replaces it. */
  textKey?: string;
  /** Where the caption alone does not do. */
  notification?(content: OpenedContent<Value>): NotificationTexts;
}

export interface OpenedContent<Value> {
  /** What the author typed, as markup, or the line that lists, notifications and quotes show instead. */
  caption: string | null;
  value: Value;
}

export interface NotificationTexts {
  /** In place of the sender, or of his words in a group. */
  title?: string;
  /** Null: the sender's name. */
  body: string | null;
}
