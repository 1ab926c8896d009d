/** On phones the other person is heard without it. */
export function RemoteAudioSink(_props: { stream: MediaStream | null }) {
  return null;
}
