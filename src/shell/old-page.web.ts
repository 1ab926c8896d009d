import { reloadPage } from '@/platform/app-state';
import { onOldPage } from '@/platform/old-page.web';
import { reloadOnce } from '@/storage/reload-once';
import { appAlert } from '@/store/alert-store';
import { isInCall } from '@/store/call-store';
import { forgetUnsavedWork, hasUnsavedWork } from '@/store/unsaved-work';
import { createKeyedQueue } from '@/tools/keyed-queue';

/** Between two letters hardly anybody takes longer. */
const WRITING_MS = 3000;
let lastLetterAt = 0;
addEventListener(
  'beforeinput',
  () => {
    lastLetterAt = Date.now();
  },
  true,
);

async function untilNobodyWrites() {
  for (;;) {
    const left = lastLetterAt + WRITING_MS - Date.now();
    if (left <= 0) return;
    await new Promise((resolve) => setTimeout(resolve, left));
  }
}

let isTold = false;

/**
 * The page goes on as the new version. Whoever presses something may wait for it, but so may a message that comes: the page
 * does not go from under the hands of somebody who writes, and asks where something would be lost with it, as a call would,
 * or when the new page is the old one again.
 */
async function renew(build: string) {
  await untilNobodyWrites();
  if (!hasUnsavedWork() && !isInCall()) await reloadOnce(`old-page:${build}`);
  if (isTold) return;
  isTold = true;
  const reload = () => {
    forgetUnsavedWork();
    reloadPage();
  };
  appAlert('Вышла новая версия', 'Этот раздел откроется, когда страница обновится.', [
    { text: 'Позже', style: 'cancel' },
    { text: 'Обновить', onPress: reload },
  ]);
}

const inTurn = createKeyedQueue(); // what fails while the page goes has nothing to ask
onOldPage((build) => void inTurn(build, () => renew(build)));
