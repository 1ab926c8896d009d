/** On phones, the other person can be heard without it. */
export function RemoteAudioSink(_props: { stream: MediaStream | null }) {
  return null;
}
