/** Calls between two users on this machine. */
import type { Page } from 'playwright-core';
import { CallNetwork } from '../tests/helpers/call-network.ts';
import { type Bench, type Measurement, openChatForTwo, repeat } from './steps.ts';

const CALLS = 20;
/** By then the app has preloaded the scripts for calls. */
const SCRIPTS_PRELOADED_AFTER_MS = 5000;
const OUTAGES = 3;
const OUTAGE_MS = 8000;
/** Long enough for buffered audio to fade out. */
const FADE_OUT_MS = 6000;

export async function makeCalls(bench: Bench): Promise<Measurement[]> {
  // Enough messages to fill the timeline: call notices then do not add rendered rows.
  const [caller, callee] = await openChatForTwo(bench, Array(20).fill('Hello!'));
  await caller.evaluate(replaceMicrophoneWithTone);
  for (const page of [caller, callee]) await page.evaluate(retainMicrophoneStreams);
  await caller.waitForTimeout(SCRIPTS_PRELOADED_AFTER_MS);
  const firstCall = await startCall(caller, callee);
  await hangUp(caller, callee);
  const retainedBefore = [await measureRetained(caller), await measureRetained(callee)];
  const laterCalls = await repeat(CALLS, async () => {
    const durations = await startCall(caller, callee);
    await hangUp(caller, callee);
    return durations;
  });
  const retainedAfter = [await measureRetained(caller), await measureRetained(callee)];
  const allCalls = [firstCall, ...laterCalls];

  const network = new CallNetwork();
  await Promise.all([network.join(caller), network.join(callee)]);
  await startCall(caller, callee);
  const recoveryTimes = await repeat(OUTAGES, async () => {
    network.isConnected = false;
    await callee.waitForTimeout(FADE_OUT_MS);
    const soundHeard = callee.evaluate(waitForSound);
    await callee.waitForTimeout(OUTAGE_MS - FADE_OUT_MS);
    network.isConnected = true;
    const reconnectedAt = Date.now();
    return (await soundHeard) - reconnectedAt;
  });
  await Promise.all([caller, callee].map((page) => page.context().close()));
  return [
    { name: 'call screen', values: allCalls.map(({ screenMs }) => screenMs), unit: 'ms', target: 50 },
    {
      name: 'caller audible after the answer',
      values: allCalls.map(({ voiceMs }) => voiceMs),
      unit: 'ms',
      target: 1000,
    },
    { name: 'caller audible again after 8 s offline', values: recoveryTimes, unit: 'ms', target: 500 },
    {
      name: '20 calls: media objects left open',
      values: retainedAfter.map(
        ({ openCount }, pageIndex) => openCount - retainedBefore[pageIndex]!.openCount,
      ),
      unit: '',
      target: 0,
    },
    {
      name: '20 calls: memory growth',
      values: retainedAfter.map(
        ({ megabytes }, pageIndex) => megabytes - retainedBefore[pageIndex]!.megabytes,
      ),
      unit: 'MB',
      target: 3,
    },
  ];
}

/**
 * Replaces the microphone with a steady tone: the browser's fake one beeps only twice a second. Runs in the
 * page.
 */
function replaceMicrophoneWithTone() {
  const context = new AudioContext();
  const destination = new MediaStreamAudioDestinationNode(context);
  const tone = new OscillatorNode(context);
  tone.connect(destination);
  tone.start();
  navigator.mediaDevices.getUserMedia = async () => destination.stream.clone();
}

/**
 * Holds on to every microphone stream: otherwise garbage collection would eventually close the ones the app
 * leaks. Runs in the page.
 */
function retainMicrophoneStreams() {
  const { mediaDevices } = navigator;
  const original = mediaDevices.getUserMedia.bind(mediaDevices);
  const opened: MediaStream[] = [];
  mediaDevices.getUserMedia = async (constraints) => {
    const stream = await original(constraints);
    opened.push(stream);
    return stream;
  };
}

/** Returns the wall-clock time at which the other user becomes audible. Runs in the page. */
async function waitForSound() {
  const context = new AudioContext();
  const analyser = new AnalyserNode(context);
  const samples = new Float32Array(analyser.fftSize);
  const isSilent = () => samples.every((sample) => Math.abs(sample) < 0.01);
  let source: MediaStreamAudioSourceNode | undefined;
  const deadline = performance.now() + 15_000;
  while (isSilent()) {
    if ((await new Promise<number>(requestAnimationFrame)) > deadline)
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
 * Starts a call and answers it. Returns how long the caller waits for the call screen, and the callee for the
 * caller's voice after answering.
 */
async function startCall(caller: Page, callee: Page) {
  await caller.evaluate(() => window.meter.waitUntilIdle());
  await Promise.all([caller, callee].map((page) => page.evaluate(() => window.meter.resetEvents())));
  const [screenMs] = await Promise.all([
    caller.evaluate(() => window.meter.waitForPaint('[role=dialog]', 'Завершить', 'click')),
    caller.getByRole('button', { name: 'Позвонить', exact: true }).click(),
  ]);
  const [heardAt, answeredAt] = await Promise.all([
    callee.evaluate(waitForSound),
    callee.evaluate(() => window.meter.waitForEvent('click')),
    callee.getByRole('dialog').getByRole('button', { name: 'Ответить' }).click(),
  ]);
  return { screenMs, voiceMs: heardAt - answeredAt };
}

async function hangUp(caller: Page, callee: Page) {
  await caller.getByRole('button', { name: 'Завершить' }).click();
  await Promise.all([caller, callee].map((page) => page.getByRole('dialog').waitFor({ state: 'detached' })));
}

/** Returns what a page still holds after garbage collection. */
async function measureRetained(page: Page) {
  const client = await page.context().newCDPSession(page);
  const { result } = await client.send('Runtime.evaluate', { expression: 'EventTarget.prototype' });
  const { objects } = await client.send('Runtime.queryObjects', { prototypeObjectId: result.objectId! });
  const openObjects = await client.send('Runtime.callFunctionOn', {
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
  return { openCount: openObjects.result.value as number, megabytes: bytes / 1e6 };
}

/**
 * Counts everything that could still record, send or play, including objects outside the document. Runs in
 * the page.
 */
function countOpen(objects: EventTarget[]) {
  const isOpen = (object: EventTarget) =>
    (object instanceof MediaStreamTrack && object.readyState === 'live') ||
    (object instanceof RTCPeerConnection && object.connectionState !== 'closed') ||
    (object instanceof AudioContext && object.state !== 'closed') ||
    object instanceof HTMLAudioElement;
  // The list includes prototypes.
  return objects.filter((object) => !Object.hasOwn(object, 'constructor') && isOpen(object)).length;
}
