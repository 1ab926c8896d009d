import { reloadPage } from '@/platform/app-state';
import { setOldPageHandler } from '@/platform/old-page';
import { reloadOnce } from '@/storage/reload-once';
import { appAlert } from '@/store/alert-store';
import { isInCall } from '@/store/call-store';
import { forgetUnsavedWork, hasUnsavedWork } from '@/store/unsaved-work';

let isTold = false;

/**
 * The page goes on as the new version, unless something would be lost with it, as a call would, or the new page is the old
 * one again.
 */
setOldPageHandler(async (build) => {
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
});
