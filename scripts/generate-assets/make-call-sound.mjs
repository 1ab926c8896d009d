// Generates the sound of a call that has lost its connection: two soft, rising notes, played twice. The
// output is committed. Needs ffmpeg.
//
//   node scripts/generate-assets/make-call-sound.mjs
import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import path from 'node:path';

/** Start in seconds, frequency in hertz. */
const NOTES = [
  [0, 440],
  [0.18, 587.33],
  [0.75, 440],
  [0.93, 587.33],
];
const SECONDS = 1.6;

/** Returns the ffmpeg expression for a struck bell, whose overtone fades first. */
const bell = ([start, frequency]) => {
  const time = `(t-${start})`;
  const phase = `2*PI*${frequency}*${time}`;
  return `gte(t,${start})*min(1,${time}/0.008)*(exp(-7*${time})*sin(${phase})+0.3*exp(-14*${time})*sin(3*${phase}))`;
};

const target = path.resolve(import.meta.dirname, '../../assets/sounds/call-reconnecting.mp3');
mkdirSync(path.dirname(target), { recursive: true });
const sound = `aevalsrc='0.32*(${NOTES.map(bell).join('+')})':s=32000:d=${SECONDS}`;
execFileSync('ffmpeg', ['-y', '-v', 'error', '-f', 'lavfi', '-i', sound, '-b:a', '48k', '-ac', '1', target]);
