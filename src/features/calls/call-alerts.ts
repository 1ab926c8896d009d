import { isCallInOtherTab } from '@/platform/calls-in-tabs';
import { appAlert } from '@/store/alert-store';

const alertCallFailed = (reason: string) => appAlert('Не удалось позвонить', reason);

export const alertCallNotPlaced = () => alertCallFailed('Проверьте подключение и попробуйте ещё раз.');

export const alertAlreadyInCall = async () =>
  alertCallFailed(
    `Вы уже разговариваете ${(await isCallInOtherTab()) ? 'в другой вкладке' : 'на другом устройстве'}`,
  );
