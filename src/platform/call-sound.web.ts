import { onWindowInput } from './app-state.web';
import type { CrossTabLock } from './cross-tab-lock';
import { acquireCrossTabLock } from './cross-tab-lock.web';

type Tone = {
  /** The length of one repetition, including the silence at its end. */
  loopSeconds: number;
  /** Each note starts `at` seconds into the repetition. Its pitches, in hertz, sound together. */
  notes: { at: number; seconds: number; pitches: number[] }[];
  volume: number;
};

/** The ringback tone of the local telephone network. */
const RINGBACK: Tone = { loopSeconds: 5, notes: [{ at: 0, seconds: 1, pitches: [425] }], volume: 0.12 };

/** Two rising sequences and a pause. */
const RINGTONE: Tone = {
  loopSeconds: 3,
  notes: [0, 0.8].flatMap((start) =>
    [659, 784, 988].map((pitch, index) => ({
      at: start + index * 0.16,
      seconds: 0.5,
      pitches: [pitch, pitch * 2],
    })),
  ),
  volume: 0.15,
};

/** Without fading, every note would start and end with a click. */
const FADE_IN_SECONDS = 0.01;
const FADE_OUT_SECONDS = 0.05;

/** Renders one repetition of the tone. */
function renderTone(context: AudioContext, { loopSeconds, notes, volume }: Tone): AudioBuffer {
  const buffer = context.createBuffer(1, loopSeconds * context.sampleRate, context.sampleRate);
  const samples = buffer.getChannelData(0);
  for (const { at, seconds, pitches } of notes) {
    const start = Math.round(at * context.sampleRate);
    const length = seconds * context.sampleRate;
    for (let index = 0; index < length; index += 1) {
      const time = index / context.sampleRate;
      const envelope = Math.min(1, time / FADE_IN_SECONDS, (seconds - time) / FADE_OUT_SECONDS);
      for (const pitch of pitches) {
        samples[start + index]! +=
          (Math.sin(2 * Math.PI * pitch * time) * envelope * volume) / pitches.length;
      }
    }
  }
  return buffer;
}

/** Uses a single looping buffer, because the timers of a hidden page are too slow to start each note. */
function createTonePlayer(tone: Tone) {
  let stopPlaying: (() => void) | null = null;
  return {
    /** `whenAudible` is called once the page may play sound, and can delay the tone. */
    start(whenAudible = async () => {}) {
      if (stopPlaying) return;
      const context = new AudioContext();
      const source = context.createBufferSource();
      source.buffer = renderTone(context, tone);
      source.loop = true;
      source.connect(context.destination);
      // A page is muted until the user interacts with it, perhaps only to stop the ringing.
      const stopListening = onWindowInput(() => void context.resume().catch(() => {}));
      stopPlaying = () => {
        stopListening();
        void context.close();
      };
      const startPlaying = async () => {
        await context.resume();
        await whenAudible();
        if (context.state !== 'closed') source.start();
      };
      startPlaying().catch(() => {}); // it was closed before it became audible
    },
    stop() {
      stopPlaying?.();
      stopPlaying = null;
    },
  };
}

export const { start: startRingbackTone, stop: stopRingbackTone } = createTonePlayer(RINGBACK);

const ringtone = createTonePlayer(RINGTONE);

/** Kept until the next call: other tabs learn a moment later that this one has stopped ringing. */
let ringingLock: CrossTabLock | null = null;

/** An incoming call reaches every tab. One audible tab rings; if it is closed, another one takes over. */
export function startRinging(_vibrates: boolean, callId: string) {
  ringtone.start(() => {
    ringingLock?.release();
    ringingLock = acquireCrossTabLock(`ringing-${callId}`);
    return ringingLock.acquired;
  });
}

export const stopRinging = ringtone.stop;

export function startSystemRingtone() {}
export function stopSystemRingtone() {}
