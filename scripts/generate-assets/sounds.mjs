// Three short tunes played on synthesised strings, and the waveform of a recording. Notes are MIDI numbers:
// 69 is the A at 440 Hz, and each semitone adds 1.

const SAMPLE_RATE = 32_000;
const getFrequency = (note) => 440 * 2 ** ((note - 69) / 12);

/**
 * Adds a plucked string (Karplus–Strong): a burst of noise that loops and gets smoother each time. The noise
 * is the same on every run.
 */
function pluck(sound, start, note, seconds, loudness) {
  const length = Math.round(SAMPLE_RATE / getFrequency(note));
  const string = Float32Array.from({ length }, (_, index) => {
    const value = Math.sin(index * 12.9898 + note) * 43_758.5453;
    return (value - Math.floor(value)) * 2 - 1;
  });
  for (
    let index = 0, offset = Math.round(start * SAMPLE_RATE);
    index < seconds * SAMPLE_RATE && offset < sound.length;
    index += 1, offset += 1
  ) {
    const position = index % length;
    const value = string[position];
    string[position] = (value + string[(position + 1) % length]) * 0.4985;
    sound[offset] += value * loudness;
  }
}

/** Adds a soft chord that swells and fades. */
function pad(sound, start, notes, seconds, loudness) {
  const count = Math.round(seconds * SAMPLE_RATE);
  for (
    let index = 0, offset = Math.round(start * SAMPLE_RATE);
    index < count && offset < sound.length;
    index += 1, offset += 1
  ) {
    const swell = Math.sin((Math.PI * index) / count) * loudness;
    for (const note of notes) {
      const phase = (index / SAMPLE_RATE) * getFrequency(note) * 2 * Math.PI;
      sound[offset] += (Math.sin(phase) + 0.35 * Math.sin(phase * 2.003)) * swell;
    }
  }
}

/**
 * Returns the samples of a song. `chords` has one chord per bar, in semitones from the key note. `arpeggio`
 * selects the notes of the chord that are played one after the other in each bar. `melody` has a list per
 * bar: the beat of each note, and its semitones from the key note.
 */
export function synthesize({ key, chords, arpeggio, beatSeconds, melody }) {
  const bar = beatSeconds * 4;
  const sound = new Float32Array(Math.round((chords.length * bar + 3) * SAMPLE_RATE));
  for (const [index, chord] of chords.entries()) {
    const start = index * bar;
    pad(
      sound,
      start,
      chord.map((semitones) => key + semitones),
      bar * 1.15,
      0.035,
    );
    pluck(sound, start, key + chord[0] - 12, bar, 0.42);
    for (const [number, step] of arpeggio.entries()) {
      const octave = Math.floor(step / chord.length) * 12;
      pluck(
        sound,
        start + (number * bar) / arpeggio.length,
        key + chord[step % chord.length] + octave,
        1.6,
        0.2,
      );
    }
    const tune = melody[index % melody.length];
    for (const [beat, semitones] of tune) {
      pluck(sound, start + beat * beatSeconds, key + 12 + semitones, 2.4, 0.34);
    }
  }
  const loudest = sound.reduce((most, value) => Math.max(most, Math.abs(value)), 0);
  const fadeLength = 2.5 * SAMPLE_RATE;
  return Buffer.from(
    Int16Array.from(sound, (value, index) => {
      const fade = Math.min(1, (sound.length - index) / fadeLength);
      return (value / loudest) * 29_000 * fade;
    }).buffer,
  );
}
export const SOUND_FORMAT = ['-f', 's16le', '-ar', String(SAMPLE_RATE), '-ac', '1'];

const minor = [0, 3, 7];
const major = [0, 4, 7];
const transpose = (chord, semitones) => chord.map((note) => note + semitones);

export const SONGS = [
  {
    file: 'most-v-tumane.mp3',
    title: 'Мост в тумане',
    artist: 'Северная тропа',
    scene: 'morning',
    key: 57,
    beatSeconds: 0.62,
    chords: [
      minor,
      transpose(major, -4),
      transpose(major, 3),
      transpose(major, -2),
      minor,
      transpose(major, -4),
      transpose(minor, -7),
      transpose(major, -5),
    ],
    arpeggio: [0, 1, 2, 3, 2, 1, 2, 1],
    melody: [
      [
        [0, 7],
        [1.5, 10],
        [3, 7],
      ],
      [
        [0, 8],
        [2, 7],
      ],
      [
        [0, 7],
        [1, 10],
        [2, 12],
      ],
      [
        [0, 10],
        [2.5, 5],
      ],
    ],
  },
  {
    file: 'elektrichka-v-desyat.mp3',
    title: 'Электричка в десять',
    artist: 'Северная тропа',
    scene: 'noon',
    key: 60,
    beatSeconds: 0.42,
    chords: [
      major,
      transpose(minor, -3),
      transpose(major, 5),
      transpose(major, 7),
      major,
      transpose(minor, -3),
      transpose(major, 5),
      transpose(major, 7),
      transpose(minor, -3),
      transpose(major, 5),
      major,
      major,
    ],
    arpeggio: [0, 2, 1, 2, 3, 2, 1, 2],
    melody: [
      [
        [0, 4],
        [0.5, 7],
        [1, 9],
        [2, 7],
      ],
      [
        [0, 9],
        [1, 7],
        [3, 4],
      ],
      [
        [0, 5],
        [1, 9],
        [2, 12],
      ],
      [
        [0, 11],
        [1, 7],
        [2, 2],
      ],
    ],
  },
  {
    file: 'ugli.mp3',
    title: 'Угли',
    artist: 'Лена и костёр',
    scene: 'night',
    key: 52,
    beatSeconds: 0.72,
    chords: [
      minor,
      transpose(minor, 5),
      transpose(major, -2),
      transpose(major, 3),
      transpose(major, -4),
      transpose(minor, 5),
      transpose(major, 7),
      minor,
    ],
    arpeggio: [0, 2, 3, 4, 3, 2],
    melody: [
      [
        [0, 12],
        [2, 10],
      ],
      [
        [0, 8],
        [2, 12],
      ],
      [
        [1, 10],
        [3, 7],
      ],
      [
        [0, 7],
        [2, 3],
      ],
    ],
  },
];

/** Returns bar heights from 0.08 to 1 for 16-bit samples, as phones do for a recording. */
export function getWaveform(samples, bars = 32) {
  const levels = Array.from({ length: bars }, (_, bar) => {
    const part = samples.subarray(
      Math.floor((bar * samples.length) / bars),
      Math.floor(((bar + 1) * samples.length) / bars),
    );
    const power = part.reduce((sum, value) => sum + (value / 32_768) ** 2, 0) / part.length;
    return Math.max(-55, 10 * Math.log10(power + 1e-9));
  });
  const [low, high] = [Math.min(...levels), Math.max(...levels)];
  return levels.map((level) => Number((0.08 + ((level - low) / (high - low)) * 0.92).toFixed(2)));
}
