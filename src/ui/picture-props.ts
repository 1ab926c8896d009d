export interface PictureProps {
  uri: string;
  /** Shows all of it instead of covering its box. */
  isWhole?: boolean;
  /** Looked at closely: phones draw others no finer than their box. */
  isSharp?: boolean;
  /** The same view may come to show another picture. */
  recyclingKey?: string;
  blurRadius?: number;
  fadeMs?: number;
  /** Drawn together with what stands around it, even if that has to wait. */
  atOnce?: boolean;
  onLoad?(): void;
  onError?(): void;
}
