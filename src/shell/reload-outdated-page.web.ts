import { reloadPage } from '@/platform/app-state';
import { onOutdatedBuild } from '@/platform/outdated-build.web';
import { reloadOnce } from '@/storage/reload-once';
import { type AppAlertButton, appAlert, isAlertOpen } from '@/store/alert-store';
import { isInCall } from '@/store/call-store';
import { useMiniAppStore } from '@/store/mini-app-store';
import { clearUnsavedWork, hasUnsavedWork } from '@/store/unsaved-work';
import { timeLeft } from '@/tools/is-over';
import { createKeyedQueue } from '@/tools/keyed-queue';

/** Longest usual pause between two keystrokes. */
const TYPING_PAUSE_MS = 3000;
let lastInputAt = 0;
/** Time of the last input in each field. */
const inputTimes = new WeakMap<EventTarget, number>();
addEventListener(
  'beforeinput',
  ({ target }) => {
    lastInputAt = Date.now();
    if (target) inputTimes.set(target, lastInputAt);
  },
  true,
);

async function waitForTypingPause() {
  for (;;) {
    const remaining = timeLeft(lastInputAt, TYPING_PAUSE_MS);
    if (remaining <= 0) return;
    await new Promise((resolve) => setTimeout(resolve, remaining));
  }
}

/**
 * Chats keep their drafts, but the content of form fields is lost with the page. A search field counts only
 * until the user types elsewhere.
 */
function hasFormInput(): boolean {
  if (useMiniAppStore.getState().activeId) return true; // its fields cannot be inspected
  const fields = document.querySelectorAll<HTMLInputElement>('input, textarea');
  return [...fields].some((field) => {
    const changedAt = inputTimes.get(field);
    if (!field.value || changedAt === undefined) return false;
    const isSearch = field.matches('[enterkeyhint=search]');
    return !isSearch || changedAt === lastInputAt;
  });
}

const ALERT_KEY = 'old page';
let hasAsked = false;

/**
 * Reloads the page to get the new version. An incoming message may need a missing script just as a tap does,
 * so this can happen at any time: it waits until the user has stopped typing. It asks first if something
 * would be lost, such as a call, or if a reload has brought back the old version. A user who answers "later"
 * is asked again when opening something that is missing.
 */
async function reloadOrAsk(build: string, isNewRequest: boolean) {
  await waitForTypingPause();
  const wouldLoseSomething = hasUnsavedWork() || isInCall() || hasFormInput();
  if (!wouldLoseSomething) await reloadOnce(`old-page:${build}`);
  if (isAlertOpen(ALERT_KEY) || (hasAsked && !isNewRequest)) return;
  hasAsked = true;
  const reload = () => {
    clearUnsavedWork();
    reloadPage();
  };
  const buttons: AppAlertButton[] = [
    { text: 'Позже', style: 'cancel' },
    { text: 'Обновить', onPress: reload },
  ];
  appAlert('Вышла новая версия', 'Этот раздел откроется, когда страница обновится.', buttons, {
    alertKey: ALERT_KEY,
  });
}

const runInQueue = createKeyedQueue(); // further failures while the page reloads do not ask again
onOutdatedBuild((build, isNewRequest) => void runInQueue(build, () => reloadOrAsk(build, isNewRequest)));
