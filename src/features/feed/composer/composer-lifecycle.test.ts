import { beforeEach, expect, test } from 'vitest';
import { type ComposerLifecycle, createComposerLifecycle } from './composer-lifecycle';

let lifecycle: ComposerLifecycle;
let isOpen: boolean;
let endedRecordings: number;
let resumeCallbacks: (() => void)[];
let nonce = 0;

const open = () => {
  nonce += 1;
  isOpen = true;
  lifecycle.update({ sheet: { nonce } });
};

beforeEach(() => {
  isOpen = false;
  endedRecordings = 0;
  resumeCallbacks = [];
  lifecycle = createComposerLifecycle({
    closeSheet() {
      isOpen = false;
      lifecycle.update({ sheet: null });
    },
    endRecording: () => {
      endedRecordings += 1;
    },
  });
  lifecycle.update({ isOnFeed: true });
});

const STEPS = {
  'sheet opens': open,
  'sheet closes': () => lifecycle.update({ sheet: null }),
  'recording starts': () => lifecycle.trackRecording(),
  'keyboard opens': () => lifecycle.keyboardShown(),
  'keyboard closes': () => lifecycle.keyboardHidden(),
  'app in background': () => lifecycle.appBecameInactive(),
  'feed left': () => lifecycle.update({ isOnFeed: false }),
  'feed opened': () => lifecycle.update({ isOnFeed: true }),
  'menu opens': () => void resumeCallbacks.push(lifecycle.suspendClosing()),
  'first menu closes': () => resumeCallbacks[0]!(),
  'poll window opens': () => lifecycle.openWindow('poll'),
  'poll window closes': () => lifecycle.closeWindow(),
  'inline composer appears': () => lifecycle.update({ isInline: true }),
  'inline composer disappears': () => lifecycle.update({ isInline: false }),
};
type Step = keyof typeof STEPS;

test.each<[Step[], string]>([
  [['keyboard closes'], 'open'],
  [['keyboard opens', 'keyboard closes'], 'closed'],
  [['app in background'], 'closed'],
  [['feed left'], 'closed'],
  // The keyboard closes late, after the menu that replaced it.
  [['keyboard opens', 'menu opens', 'first menu closes', 'keyboard closes'], 'open'],
  [['menu opens', 'app in background', 'first menu closes'], 'open'],
  [['menu opens', 'first menu closes', 'app in background'], 'closed'],
  [['menu opens', 'feed left'], 'closed'],
  [
    ['poll window opens', 'keyboard opens', 'app in background', 'poll window closes', 'keyboard closes'],
    'open',
  ],
  // A menu of an earlier sheet does not affect the current one.
  [['menu opens', 'sheet opens', 'menu opens', 'first menu closes', 'app in background'], 'open'],
  [['menu opens', 'sheet opens', 'app in background'], 'closed'],
  [['keyboard opens', 'sheet opens', 'keyboard closes'], 'open'],
])('after %j, the sheet is %s', (steps, expected) => {
  open();
  for (const step of steps) STEPS[step]();
  expect(isOpen ? 'open' : 'closed').toBe(expected);
});

test.each<[Step[], number]>([
  [['sheet opens', 'recording starts', 'app in background'], 1],
  [['sheet opens', 'recording starts', 'sheet opens'], 1],
  [['sheet opens', 'recording starts', 'menu opens', 'app in background'], 0],
  [['inline composer appears', 'recording starts', 'sheet opens', 'app in background'], 0],
  [['inline composer appears', 'recording starts', 'feed left'], 1],
  [['inline composer appears', 'recording starts', 'inline composer disappears'], 1],
  [['inline composer appears', 'sheet opens', 'recording starts', 'inline composer disappears'], 0],
  [['inline composer appears', 'sheet opens', 'recording starts', 'sheet closes'], 1],
  [['sheet opens', 'recording starts', 'feed left', 'feed opened'], 1],
])('after %j, %d recordings have been ended', (steps, expected) => {
  for (const step of steps) STEPS[step]();
  expect(endedRecordings).toBe(expected);
});

test('leaving the feed closes the video message window', () => {
  lifecycle.openWindow('video-note');
  lifecycle.update({ isOnFeed: false });
  expect(lifecycle.store.getState().window).toBeNull();
});
