import type { AudioRecorder } from './audio-recorder-types';
import { createFileUrl } from './file-urls';
import { acquireWakeLock } from './wake-lock.web';

/** Browsers that do not support it choose a format themselves. Players detect it from the file. */
const FORMAT = 'audio/mp4';
const SILENCE_DB = -160;

/** Returns null if the user denies access to the microphone. */
export async function startRecorder(): Promise<AudioRecorder | null> {
  const stream = await openMicrophone();
  if (!stream) return null;
  // A phone takes the microphone from the page when its screen turns off.
  const letScreenGo = acquireWakeLock();
  const letGo = () => {
    for (const track of stream.getTracks()) track.stop();
    letScreenGo();
  };
  try {
    const mimeType = MediaRecorder.isTypeSupported(FORMAT) ? FORMAT : undefined;
    const recorder = new MediaRecorder(stream, { mimeType, audioBitsPerSecond: 128_000 });
    const pieces: Blob[] = [];
    recorder.ondataavailable = ({ data }) => pieces.push(data);
    const meter = createMeter(stream);
    const clock = startClock();
    // Also resolves when the microphone was disconnected.
    const ended = new Promise((resolve) => {
      recorder.onstop = resolve;
    }).then(clock.pause);
    const hasEnded = () => recorder.state === 'inactive';
    recorder.start();
    return {
      level: () => ({ durationMs: clock.elapsed(), db: meter.db(), hasEnded: hasEnded() }),
      pause() {
        if (!hasEnded()) recorder.pause();
        clock.pause();
        meter.pause();
      },
      resume() {
        recorder.resume();
        clock.resume();
        meter.resume();
      },
      async stop() {
        if (recorder.state !== 'inactive') recorder.stop();
        await ended;
        letGo();
        meter.close();
        const sound = new Blob(pieces, { type: recorder.mimeType });
        return sound.size > 0 ? createFileUrl(sound) : null;
      },
    };
  } catch (error) {
    letGo();
    throw error;
  }
}

async function openMicrophone(): Promise<MediaStream | null> {
  try {
    return await navigator.mediaDevices.getUserMedia({ audio: true });
  } catch (error) {
    if ((error as Error).name === 'NotAllowedError') return null;
    throw error;
  }
}

function createMeter(stream: MediaStream) {
  const context = new AudioContext();
  const analyser = context.createAnalyser();
  const source = context.createMediaStreamSource(stream);
  source.connect(analyser);
  const samples = new Float32Array(analyser.fftSize);
  return {
    db() {
      analyser.getFloatTimeDomainData(samples);
      const power = samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length;
      return power > 0 ? 10 * Math.log10(power) : SILENCE_DB;
    },
    /** Pausing the recorder does not pause the meter. */
    pause() {
      source.disconnect();
      void context.suspend();
    },
    resume() {
      source.connect(analyser);
      void context.resume();
    },
    close: () => void context.close(),
  };
}

function startClock() {
  let before = 0;
  let since: number | null = performance.now();
  const elapsed = () => before + (since === null ? 0 : performance.now() - since);
  return {
    elapsed,
    pause() {
      before = elapsed();
      since = null;
    },
    resume() {
      since ??= performance.now();
    },
  };
}
