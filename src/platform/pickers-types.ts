export interface PickedFile {
  uri: string;
  mime?: string;
  name?: string | null;
  width?: number;
  height?: number;
  /** In bytes, if the system tells it. */
  size?: number;
}
