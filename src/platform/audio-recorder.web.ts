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
  const releaseWakeLock = acquireWakeLock();
  const release = () => {
    for (const track of stream.getTracks()) track.stop();
    releaseWakeLock();
  };
  try {
    const mimeType = MediaRecorder.isTypeSupported(FORMAT) ? FORMAT : undefined;
    const recorder = new MediaRecorder(stream, { mimeType, audioBitsPerSecond: 128_000 });
    const chunks: Blob[] = [];
    recorder.ondataavailable = ({ data }) => chunks.push(data);
    const meter = createMeter(stream);
    const stopwatch = startStopwatch();
    // Also resolves when the microphone was disconnected.
    const ended = new Promise((resolve) => {
      recorder.onstop = resolve;
    }).then(stopwatch.pause);
    const hasEnded = () => recorder.state === 'inactive';
    recorder.start();
    return {
      getStatus: () => ({ durationMs: stopwatch.elapsed(), db: meter.db(), hasEnded: hasEnded() }),
      pause() {
        if (!hasEnded()) recorder.pause();
        stopwatch.pause();
        meter.pause();
      },
      resume() {
        recorder.resume();
        stopwatch.resume();
        meter.resume();
      },
      async stop() {
        if (!hasEnded()) recorder.stop();
        await ended;
        release();
        meter.close();
        const sound = new Blob(chunks, { type: recorder.mimeType });
        return sound.size > 0 ? createFileUrl(sound) : null;
      },
    };
  } catch (error) {
    release();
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

function startStopwatch() {
  let elapsedBefore = 0;
  let runningSince: number | null = performance.now();
  const elapsed = () => elapsedBefore + (runningSince === null ? 0 : performance.now() - runningSince);
  return {
    elapsed,
    pause() {
      elapsedBefore = elapsed();
      runningSince = null;
    },
    resume() {
      runningSince ??= performance.now();
    },
  };
}
