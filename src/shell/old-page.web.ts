import { reloadPage } from '@/platform/app-state';
import { onOldPage } from '@/platform/old-page.web';
import { reloadOnce } from '@/storage/reload-once';
import { type AppAlertButton, appAlert, isAsking } from '@/store/alert-store';
import { isInCall } from '@/store/call-store';
import { useMiniAppStore } from '@/store/mini-app-store';
import { forgetUnsavedWork, hasUnsavedWork } from '@/store/unsaved-work';
import { timeLeft } from '@/tools/is-over';
import { createKeyedQueue } from '@/tools/keyed-queue';

/** Between two letters hardly anybody takes longer. */
const WRITING_MS = 3000;
let lastLetterAt = 0;
/** When somebody has written in each field last. */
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
 * Chats keep what is written there; what stands in the fields of a form is lost with the page. A search counts only until
 * somebody writes elsewhere.
 */
function isFormBegun(): boolean {
  if (useMiniAppStore.getState().activeId) return true; // its fields are out of sight
  const fields = document.querySelectorAll<HTMLInputElement>('input, textarea');
  return [...fields].some((field) => {
    const at = field.value && writtenAt.get(field);
    return at && (at === lastLetterAt || !field.matches('[enterkeyhint=search]'));
  });
}

const ASKER = 'old page';
let wasAsked = false;

/**
 * Reloads the page as the new version. A message that arrives may need a missing script as well as a press, so this can come
 * at any moment: it waits until nobody writes. It asks before where something would be lost, such as a call, or where a
 * reload has brought the old version again. Whoever answers "later" is asked again when he opens what is missing.
 */
async function renew(build: string, isAskedAnew: boolean) {
  await untilNobodyWrites();
  if (!hasUnsavedWork() && !isInCall() && !isFormBegun()) await reloadOnce(`old-page:${build}`);
  if (isAsking(ASKER) || (wasAsked && !isAskedAnew)) return;
  wasAsked = true;
  const reload = () => {
    forgetUnsavedWork();
    reloadPage();
  };
  const buttons: AppAlertButton[] = [
    { text: 'Позже', style: 'cancel' },
    { text: 'Обновить', onPress: reload },
  ];
  appAlert('Вышла новая версия', 'Этот раздел откроется, когда страница обновится.', buttons, {
    asker: ASKER,
  });
}

const inTurn = createKeyedQueue(); // what fails while the page reloads asks nothing
onOldPage((build, isAskedAnew) => void inTurn(build, () => renew(build, isAskedAnew)));
