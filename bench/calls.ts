/** Calls between two users on this machine. */
import type { Page } from 'playwright-core';
import { CallNetwork } from '../tests/helpers/call-network.ts';
import { type Bench, type Measurement, openChatForTwo, times } from './steps.ts';

const CALLS = 20;
/** By then the app has preloaded the scripts for calls. */
const QUIET_AFTER_MS = 5000;
const LOSSES = 3;
const LOST_MS = 8000;
/** Long enough for buffered audio to fade out. */
const SILENT_MS = 6000;

export async function calls(bench: Bench): Promise<Measurement[]> {
  const [caller, callee] = await openChatForTwo(bench, Array(20).fill('Hello!')); // enough messages to fill the timeline: call notices then do not add rendered rows
  await caller.evaluate(hum);
  for (const page of [caller, callee]) await page.evaluate(keepMicrophones);
  await caller.waitForTimeout(QUIET_AFTER_MS);
  const first = await call(caller, callee);
  await hangUp(caller, callee);
  const before = [await holdings(caller), await holdings(callee)];
  const next = await times(CALLS, async () => {
    const took = await call(caller, callee);
    await hangUp(caller, callee);
    return took;
  });
  const after = [await holdings(caller), await holdings(callee)];
  const all = [first, ...next];

  const cable = new CallNetwork();
  await Promise.all([cable.join(caller), cable.join(callee)]);
  await call(caller, callee);
  const returned = await times(LOSSES, async () => {
    cable.plugged = false;
    await callee.waitForTimeout(SILENT_MS);
    const heard = callee.evaluate(firstSound);
    await callee.waitForTimeout(LOST_MS - SILENT_MS);
    cable.plugged = true;
    const pluggedAt = Date.now();
    return (await heard) - pluggedAt;
  });
  await Promise.all([caller, callee].map((page) => page.context().close()));
  return [
    { name: 'the call screen', values: all.map(({ shown }) => shown), unit: 'ms', target: 50 },
    { name: 'the voice after the answer', values: all.map(({ heard }) => heard), unit: 'ms', target: 1000 },
    { name: 'the voice after 8 s without a line', values: returned, unit: 'ms', target: 500 },
    {
      name: '20 calls: tracks, lines, players left',
      values: after.map(({ open }, side) => open - before[side]!.open),
      unit: '',
      target: 0,
    },
    {
      name: '20 calls: grown by',
      values: after.map(({ megabytes }, side) => megabytes - before[side]!.megabytes),
      unit: 'MB',
      target: 3,
    },
  ];
}

/**
 * Replaces the microphone with a steady tone: the browser's fake one beeps only twice a second. Runs in the
 * page.
 */
function hum() {
  const context = new AudioContext();
  const voice = new MediaStreamAudioDestinationNode(context);
  const tone = new OscillatorNode(context);
  tone.connect(voice);
  tone.start();
  navigator.mediaDevices.getUserMedia = async () => voice.stream.clone();
}

/**
 * Holds on to every microphone stream: otherwise garbage collection would eventually close the ones the app
 * leaks. Runs in the page.
 */
function keepMicrophones() {
  const { mediaDevices } = navigator;
  const open = mediaDevices.getUserMedia.bind(mediaDevices);
  const opened: MediaStream[] = [];
  mediaDevices.getUserMedia = async (wish) => {
    const stream = await open(wish);
    opened.push(stream);
    return stream;
  };
}

/** Returns the wall-clock time at which the other user becomes audible. Runs in the page. */
async function firstSound() {
  const context = new AudioContext();
  const analyser = new AnalyserNode(context);
  const samples = new Float32Array(analyser.fftSize);
  let source: MediaStreamAudioSourceNode | undefined;
  for (const end = performance.now() + 15_000; samples.every((sample) => Math.abs(sample) < 0.01); ) {
    if ((await new Promise<number>(requestAnimationFrame)) > end)
      throw new Error('no call audio within 15 seconds');
    const stream = document.querySelector('audio')?.srcObject;
    if (!source && stream instanceof MediaStream) {
      source = context.createMediaStreamSource(stream);
      source.connect(analyser);
    }
    analyser.getFloatTimeDomainData(samples);
  }
  const heardAt = performance.timeOrigin + performance.now();
  await context.close();
  return heardAt;
}

/**
 * Measures how long the caller waits for the call screen, and how long the callee waits for the caller's
 * voice after answering.
 */
async function call(caller: Page, callee: Page) {
  await caller.evaluate(() => window.meter.still());
  await Promise.all([caller, callee].map((page) => page.evaluate(() => window.meter.forgetEvents())));
  const [shown] = await Promise.all([
    caller.evaluate(() => window.meter.painted('[role=dialog]', 'Завершить', 'click')),
    caller.getByRole('button', { name: 'Позвонить', exact: true }).click(),
  ]);
  const [heardAt, answeredAt] = await Promise.all([
    callee.evaluate(firstSound),
    callee.evaluate(() => window.meter.happened('click')),
    callee.getByRole('dialog').getByRole('button', { name: 'Ответить' }).click(),
  ]);
  return { shown, heard: heardAt - answeredAt };
}

async function hangUp(caller: Page, callee: Page) {
  await caller.getByRole('button', { name: 'Завершить' }).click();
  await Promise.all([caller, callee].map((page) => page.getByRole('dialog').waitFor({ state: 'detached' })));
}

/** Returns what a page still holds after garbage collection. */
async function holdings(page: Page) {
  const client = await page.context().newCDPSession(page);
  const { result } = await client.send('Runtime.evaluate', { expression: 'EventTarget.prototype' });
  const { objects } = await client.send('Runtime.queryObjects', { prototypeObjectId: result.objectId! });
  const open = await client.send('Runtime.callFunctionOn', {
    functionDeclaration: countOpen.toString(),
    objectId: objects.objectId!,
    arguments: [{ objectId: objects.objectId! }],
    returnByValue: true,
  });
  await client.send('Runtime.releaseObject', { objectId: objects.objectId! });
  await client.send('HeapProfiler.collectGarbage');
  const heap = await client.send('Runtime.getHeapUsage');
  await client.detach();
  const bytes = heap.usedSize + heap.embedderHeapUsedSize + heap.backingStorageSize;
  return { open: open.result.value as number, megabytes: bytes / 1e6 };
}

/**
 * Counts everything that could still record, send or play, including objects outside the document. Runs in
 * the page.
 */
function countOpen(held: EventTarget[]) {
  const isOpen = (thing: EventTarget) =>
    (thing instanceof MediaStreamTrack && thing.readyState === 'live') ||
    (thing instanceof RTCPeerConnection && thing.connectionState !== 'closed') ||
    (thing instanceof AudioContext && thing.state !== 'closed') ||
    thing instanceof HTMLAudioElement;
  // The list includes prototypes.
  return held.filter((thing) => !Object.hasOwn(thing, 'constructor') && isOpen(thing)).length;
}
