// Generates the files that the demo users have sent each other. The output is committed, so the server needs
// none of these tools: ffmpeg, espeak-ng, chromium.
//
//   npm install --prefix scripts/generate-assets && node scripts/generate-assets/make-demo-files.mjs
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import sharp from 'sharp';
import { paint, SCENES } from './scenery.mjs';
import { getWaveform, SONGS, SOUND_FORMAT, synthesize } from './sounds.mjs';
import { paintTalker, TALKER_SIZE } from './talker.mjs';

const target = path.resolve(import.meta.dirname, '../../server/demo/files');
const tempFolder = mkdtempSync(path.join(tmpdir(), 'demo-files-'));
const FRAME_RATE = 12;
const VIDEO_FORMAT = [
  '-c:v',
  'libx264',
  '-preset',
  'veryslow',
  '-crf',
  '30',
  '-pix_fmt',
  'yuv420p',
  '-movflags',
  '+faststart',
];
const VOICE_FORMAT = ['-c:a', 'aac', '-b:a', '32k', '-ac', '1'];

const run = (command, args, input) =>
  execFileSync(command, args, { input, maxBuffer: 2 ** 28, stdio: ['pipe', 'pipe', 'pipe'] });
const ffmpeg = (args, input) => run('ffmpeg', ['-y', '-v', 'error', ...args], input);
const rawVideoArgs = (width, height) => ['-f', 'rawvideo', '-pix_fmt', 'rgb24', '-s', `${width}x${height}`];
const getPath = (name) => path.join(target, name);

/** Returns a small preview, which is sent in the text of a message. */
const createPreview = (name, width, quality, extraArgs = []) =>
  ffmpeg([
    ...extraArgs,
    '-i',
    getPath(name),
    '-frames:v',
    '1',
    '-vf',
    `scale=${width}:-1`,
    '-q:v',
    quality,
    '-f',
    'mjpeg',
    '-',
  ]).toString('base64');
const getDuration = (name) =>
  Math.round(
    Number(
      run('ffprobe', ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', getPath(name)]),
    ),
  );
const readSamples = (file, rate) => {
  const bytes = ffmpeg(['-i', file, '-f', 's16le', '-ac', '1', '-ar', String(rate), '-']);
  return new Int16Array(bytes.buffer, bytes.byteOffset, bytes.length / 2);
};

/** Returns the path of a recording, which the next call overwrites. */
function speak(voice, text) {
  const file = path.join(tempFolder, 'voice.wav');
  run('espeak-ng', ['-v', `ru+${voice}`, '-s', '150', '-w', file, text]);
  return file;
}

function createPhoto(name, scene, width, height) {
  ffmpeg(
    [...rawVideoArgs(width, height), '-i', '-', '-q:v', '7', getPath(name)],
    paint(SCENES[scene], width, height),
  );
  return { name, mime: 'image/jpeg', kind: 'image', width, height, thumb: createPreview(name, 16, '6') };
}

/** Creates a portrait photo the way phones do: stored sideways, with an EXIF orientation. */
async function createPortraitPhoto(name, scene, width, height) {
  const description = createPhoto(name, scene, width, height);
  const rotated = sharp(getPath(name)).rotate(-90).withMetadata({ orientation: 6 });
  writeFileSync(getPath(name), await rotated.jpeg({ quality: 80 }).toBuffer());
  return description;
}

function createVideo(name, kind, [width, height], sound, frames) {
  ffmpeg(
    [
      ...rawVideoArgs(width, height),
      '-r',
      String(FRAME_RATE),
      '-i',
      '-',
      '-i',
      sound,
      ...VIDEO_FORMAT,
      ...VOICE_FORMAT,
      '-shortest',
      getPath(name),
    ],
    Buffer.concat(frames),
  );
  const previews = {
    thumb: createPreview(name, 16, '6', ['-ss', '1']),
    poster: createPreview(name, 200, '6', ['-ss', '1']),
  };
  return { name, mime: 'video/mp4', kind, width, height, durationSeconds: getDuration(name), ...previews };
}

function createLakeVideo(name, seconds) {
  const [width, height] = [640, 360];
  const waves = path.join(tempFolder, 'waves.wav');
  const waveFilter = 'anoisesrc=color=brown:amplitude=0.5,tremolo=f=0.3:d=0.7,lowpass=f=900';
  ffmpeg(['-f', 'lavfi', '-i', waveFilter, '-t', String(seconds), waves]);
  const frames = Array.from({ length: seconds * FRAME_RATE }, (_, index) =>
    paint(SCENES.noon, width, height, index / FRAME_RATE),
  );
  return createVideo(name, 'video', [width, height], waves, frames);
}

function createVideoNote(name, voice, text) {
  const sound = speak(voice, text);
  const rate = 12_000;
  const samples = readSamples(sound, rate);
  const samplesPerFrame = rate / FRAME_RATE;
  const frames = Array.from({ length: Math.floor(samples.length / samplesPerFrame) }, (_, index) => {
    const loudest = samples
      .subarray(index * samplesPerFrame, (index + 1) * samplesPerFrame)
      .reduce((max, value) => Math.max(max, value), 0);
    return paintTalker(index / FRAME_RATE, Math.min(1, loudest / 16_000));
  });
  return createVideo(name, 'video_note', [TALKER_SIZE, TALKER_SIZE], sound, frames);
}

function createVoiceMessage(name, voice, text) {
  const sound = speak(voice, text);
  ffmpeg(['-i', sound, ...VOICE_FORMAT, getPath(name)]);
  const waveform = getWaveform(readSamples(sound, 8000));
  return { name, mime: 'audio/mp4', kind: 'audio', durationSeconds: getDuration(name), waveform };
}

function createSong({ file, title, artist, scene, ...score }) {
  const cover = path.join(tempFolder, 'cover.jpg');
  ffmpeg([...rawVideoArgs(300, 300), '-i', '-', '-q:v', '6', cover], paint(SCENES[scene], 300, 300));
  const tags = ['-metadata', `title=${title}`, '-metadata', `artist=${artist}`, '-id3v2_version', '3'];
  ffmpeg(
    [
      ...SOUND_FORMAT,
      '-i',
      '-',
      '-i',
      cover,
      '-map',
      '0',
      '-map',
      '1',
      '-c:v',
      'copy',
      '-disposition:v',
      'attached_pic',
      '-b:a',
      '56k',
      ...tags,
      getPath(file),
    ],
    synthesize(score),
  );
  const audioCover = ffmpeg(['-i', cover, '-vf', 'scale=128:-1', '-q:v', '5', '-f', 'mjpeg', '-']).toString(
    'base64',
  );
  return {
    name: file,
    mime: 'audio/mpeg',
    kind: 'audio',
    durationSeconds: getDuration(file),
    audioTitle: title,
    audioArtist: artist,
    audioCover,
  };
}

function createPackingList(file, name) {
  const page = path.join(import.meta.dirname, 'packing-list.html');
  run('chromium', [
    '--headless',
    '--no-sandbox',
    '--no-pdf-header-footer',
    `--print-to-pdf=${getPath(file)}`,
    `file://${page}`,
  ]);
  return { file, name, mime: 'application/pdf', kind: 'file' };
}

mkdirSync(target, { recursive: true });
const files = [
  createPhoto('zakat.jpg', 'sunset', 1280, 960),
  createPhoto('utro.jpg', 'morning', 1280, 960),
  createPhoto('polden.jpg', 'noon', 1280, 960),
  createPhoto('noch.jpg', 'night', 1280, 960),
  createPhoto('sosny.jpg', 'pines', 960, 1280),
  createPhoto('rassvet.jpg', 'morning', 4000, 3000),
  await createPortraitPhoto('prichal.jpg', 'sunset', 1200, 1600),
  createPhoto('panorama.jpg', 'noon', 4800, 800),
  createLakeVideo('ozero.mp4', 7),
  createVideoNote(
    'timur.mp4',
    'm7',
    'Всем привет с берега! Тишина такая, что слышно, как плещет рыба. Завтра обойдём озеро.',
  ),
  createVoiceMessage('igor.m4a', 'm3', 'Я уже на станции. Электричка по расписанию, жду вас у старых часов.'),
  createVoiceMessage('sonya.m4a', 'f4', 'Котелок взяла, чай взяла. Захватите кто-нибудь спички!'),
  createVoiceMessage('marina.m4a', 'f2', 'Спички у меня. Выхожу через пять минут.'),
  ...SONGS.map(createSong),
  createPackingList('veshchi.pdf', 'Список вещей.pdf'),
];
// `file` is the name on disk, `name` the one that users see.
const index = files.map((file) => ({ file: file.name, ...file }));
writeFileSync(getPath('index.json'), `${JSON.stringify(index, null, 2)}\n`);
rmSync(tempFolder, { recursive: true });
