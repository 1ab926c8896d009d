import { forceSpeaker } from '@/platform/in-call-audio';
import { type CallAudioRoute, setCallAudioRoute } from '@/session/native-push';

/** The phone's own module knows more devices; without it there are the speaker and the earpiece. */
export function setRoute(route: CallAudioRoute) {
  if (!setCallAudioRoute(route)) forceSpeaker(route === 'SPEAKER');
}
