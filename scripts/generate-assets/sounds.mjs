// Three short tunes played on synthesised strings, and the waveform of a recording.

const RATE = 32_000;
const frequencyOf = (note) => 440 * 2 ** ((note - 69) / 12);

/** Adds a plucked string (Karplus–Strong): a burst of noise that loops and gets smoother each time. */
function pluck(sound, start, note, seconds, loudness) {
  const length = Math.round(RATE / frequencyOf(note));
  const string = Float32Array.from({ length }, (_, index) => {
    const value = Math.sin(index * 12.9898 + note) * 43_758.5453;
    return (value - Math.floor(value)) * 2 - 1;
  });
  for (
    let index = 0, at = Math.round(start * RATE);
    index < seconds * RATE && at < sound.length;
    index += 1
  ) {
    const place = index % length;
    const value = string[place];
    string[place] = (value + string[(place + 1) % length]) * 0.4985;
    sound[at] += value * loudness;
    at += 1;
  }
}

/** Adds a soft chord that swells and fades. */
function pad(sound, start, notes, seconds, loudness) {
  const count = Math.round(seconds * RATE);
  for (
    let index = 0, at = Math.round(start * RATE);
    index < count && at < sound.length;
    index += 1, at += 1
  ) {
    const swell = Math.sin((Math.PI * index) / count) * loudness;
    for (const note of notes) {
      const turn = (index / RATE) * frequencyOf(note) * 2 * Math.PI;
      sound[at] += (Math.sin(turn) + 0.35 * Math.sin(turn * 2.003)) * swell;
    }
  }
}

/** `chords` are in semitones from the key note; `figure` selects the note of the chord for each eighth. */
export function play({ key, chords, figure, beat, melody }) {
  const bar = beat * 4;
  const sound = new Float32Array(Math.round((chords.length * bar + 3) * RATE));
  for (const [index, chord] of chords.entries()) {
    const start = index * bar;
    pad(
      sound,
      start,
      chord.map((step) => key + step),
      bar * 1.15,
      0.035,
    );
    pluck(sound, start, key + chord[0] - 12, bar, 0.42);
    for (const [eighth, place] of figure.entries()) {
      const octave = Math.floor(place / chord.length) * 12;
      pluck(
        sound,
        start + (eighth * bar) / figure.length,
        key + chord[place % chord.length] + octave,
        1.6,
        0.2,
      );
    }
    const tune = melody[index % melody.length];
    for (const [at, step] of tune) pluck(sound, start + at * beat, key + 12 + step, 2.4, 0.34);
  }
  const loudest = sound.reduce((most, value) => Math.max(most, Math.abs(value)), 0);
  const fade = 2.5 * RATE;
  return Buffer.from(
    Int16Array.from(sound, (value, index) => {
      const end = Math.min(1, (sound.length - index) / fade);
      return (value / loudest) * 29_000 * end;
    }).buffer,
  );
}
export const SOUND_FORMAT = ['-f', 's16le', '-ar', String(RATE), '-ac', '1'];

const minor = [0, 3, 7];
const major = [0, 4, 7];
const at = (chord, step) => chord.map((note) => note + step);

export const SONGS = [
  {
    file: 'most-v-tumane.mp3',
    title: 'Мост в тумане',
    artist: 'Северная тропа',
    scene: 'morning',
    key: 57,
    beat: 0.62,
    chords: [
      minor,
      at(major, -4),
      at(major, 3),
      at(major, -2),
      minor,
      at(major, -4),
      at(minor, -7),
      at(major, -5),
    ],
    figure: [0, 1, 2, 3, 2, 1, 2, 1],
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
    beat: 0.42,
    chords: [
      major,
      at(minor, -3),
      at(major, 5),
      at(major, 7),
      major,
      at(minor, -3),
      at(major, 5),
      at(major, 7),
      at(minor, -3),
      at(major, 5),
      major,
      major,
    ],
    figure: [0, 2, 1, 2, 3, 2, 1, 2],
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
    beat: 0.72,
    chords: [
      minor,
      at(minor, 5),
      at(major, -2),
      at(major, 3),
      at(major, -4),
      at(minor, 5),
      at(major, 7),
      minor,
    ],
    figure: [0, 2, 3, 4, 3, 2],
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
export function waveformOf(samples, bars = 32) {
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
