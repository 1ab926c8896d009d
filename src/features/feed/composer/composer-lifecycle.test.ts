import { beforeEach, expect, test } from 'vitest';
import { type ComposerLifecycle, createComposerLifecycle } from './composer-lifecycle';

let composers: ComposerLifecycle;
let isOpen: boolean;
let endedRecordings: number;
let resumeCallbacks: (() => void)[];
let nonce = 0;

const open = () => {
  nonce += 1;
  isOpen = true;
  composers.update({ sheet: { nonce } });
};

beforeEach(() => {
  isOpen = false;
  endedRecordings = 0;
  resumeCallbacks = [];
  composers = createComposerLifecycle({
    closeSheet() {
      isOpen = false;
      composers.update({ sheet: null });
    },
    endRecording: () => {
      endedRecordings += 1;
    },
  });
  composers.update({ isOnFeed: true });
});

const STEPS = {
  'another sheet': open,
  'sheet closes': () => composers.update({ sheet: null }),
  recording: () => composers.trackRecording(),
  'keyboard up': () => composers.keyboardShown(),
  'keyboard down': () => composers.keyboardHidden(),
  'app away': () => composers.appBecameInactive(),
  'other route': () => composers.update({ isOnFeed: false }),
  'feed again': () => composers.update({ isOnFeed: true }),
  'something in front': () => void resumeCallbacks.push(composers.suspendClosing()),
  'the first in front ends': () => resumeCallbacks[0]!(),
  'poll window': () => composers.openWindow('poll'),
  'window closes': () => composers.closeWindow(),
  'wide page': () => composers.update({ isInline: true }),
  'narrow page': () => composers.update({ isInline: false }),
};
type Step = keyof typeof STEPS;

test.each<[Step[], string]>([
  [['keyboard down'], 'open'],
  [['keyboard up', 'keyboard down'], 'closed'],
  [['app away'], 'closed'],
  [['other route'], 'closed'],
  // The keyboard hides late, after the layer in front has closed.
  [['keyboard up', 'something in front', 'the first in front ends', 'keyboard down'], 'open'],
  [['something in front', 'app away', 'the first in front ends'], 'open'],
  [['something in front', 'the first in front ends', 'app away'], 'closed'],
  [['something in front', 'other route'], 'closed'],
  [['poll window', 'keyboard up', 'app away', 'window closes', 'keyboard down'], 'open'],
  // The end of a layer from an earlier sheet does not affect this one.
  [
    ['something in front', 'another sheet', 'something in front', 'the first in front ends', 'app away'],
    'open',
  ],
  [['something in front', 'another sheet', 'app away'], 'closed'],
  [['keyboard up', 'another sheet', 'keyboard down'], 'open'],
])('after %j the sheet is %s', (steps, expected) => {
  open();
  for (const step of steps) STEPS[step]();
  expect(isOpen ? 'open' : 'closed').toBe(expected);
});

test.each<[Step[], number]>([
  [['another sheet', 'recording', 'app away'], 1],
  [['another sheet', 'recording', 'another sheet'], 1],
  [['another sheet', 'recording', 'something in front', 'app away'], 0],
  [['wide page', 'recording', 'another sheet', 'app away'], 0],
  [['wide page', 'recording', 'other route'], 1],
  [['wide page', 'recording', 'narrow page'], 1],
  [['wide page', 'another sheet', 'recording', 'narrow page'], 0],
  [['wide page', 'another sheet', 'recording', 'sheet closes'], 1],
  [['another sheet', 'recording', 'other route', 'feed again'], 1],
])('%j drops %d recordings', (steps, expected) => {
  for (const step of steps) STEPS[step]();
  expect(endedRecordings).toBe(expected);
});

test('leaving the feed closes the window on top', () => {
  composers.openWindow('video-note');
  composers.update({ isOnFeed: false });
  expect(composers.store.getState().window).toBeNull();
});
