export interface VideoNoteRecorderProps {
  onRecorded(uri: string, durationSeconds: number): void;
  onCancel(): void;
  /** Begins by itself as soon as the camera is ready. */
  autoStart?: boolean;
}

export function VideoNoteRecorder(_props: VideoNoteRecorderProps) {
  return null;
}
