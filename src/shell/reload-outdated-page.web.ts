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
const WRITING_MS = 3000;
let lastLetterAt = 0;
/** Time of the last input in each field. */
const writtenAt = new WeakMap<EventTarget, number>();
addEventListener(
  'beforeinput',
  ({ target }) => {
    lastLetterAt = Date.now();
    if (target) writtenAt.set(target, lastLetterAt);
  },
  true,
);

async function untilNobodyWrites() {
  for (let left = timeLeft(lastLetterAt, WRITING_MS); left > 0; left = timeLeft(lastLetterAt, WRITING_MS)) {
    await new Promise((resolve) => setTimeout(resolve, left));
  }
}

/**
 * Chats keep their drafts, but the content of form fields is lost with the page. A search field counts only
 * until the user types elsewhere.
 */
function isFormBegun(): boolean {
  if (useMiniAppStore.getState().activeId) return true; // its fields cannot be inspected
  const fields = document.querySelectorAll<HTMLInputElement>('input, textarea');
  return [...fields].some((field) => {
    const at = field.value && writtenAt.get(field);
    return at && (at === lastLetterAt || !field.matches('[enterkeyhint=search]'));
  });
}

const ASKER = 'old page';
let wasAsked = false;

/**
 * Reloads the page to get the new version. An incoming message may need a missing script just as a tap does,
 * so this can happen at any time: it waits until the user has stopped typing. It asks first if something
 * would be lost, such as a call, or if a reload has brought back the old version. A user who answers "later"
 * is asked again when opening something that is missing.
 */
async function renew(build: string, isAskedAnew: boolean) {
  await untilNobodyWrites();
  if (!hasUnsavedWork() && !isInCall() && !isFormBegun()) await reloadOnce(`old-page:${build}`);
  if (isAlertOpen(ASKER) || (wasAsked && !isAskedAnew)) return;
  wasAsked = true;
  const reload = () => {
    clearUnsavedWork();
    reloadPage();
  };
  const buttons: AppAlertButton[] = [
    { text: 'Позже', style: 'cancel' },
    { text: 'Обновить', onPress: reload },
  ];
  appAlert('Вышла новая версия', 'Этот раздел откроется, когда страница обновится.', buttons, {
    alertKey: ASKER,
  });
}

const inTurn = createKeyedQueue(); // further failures while the page reloads do not ask again
onOutdatedBuild((build, isAskedAnew) => void inTurn(build, () => renew(build, isAskedAnew)));
