import { isCallInOtherTab } from '@/platform/calls-in-tabs';
import { appAlert } from '@/store/alert-store';

const tell = (why: string) => appAlert('Не удалось позвонить', why);

/** Nothing was sent, so the other user gets no missed call that never rang. */
export const alertCallNotPlaced = () => tell('Проверьте подключение и попробуйте ещё раз.');

export const alertAlreadyInCall = async () =>
  tell(`Вы уже разговариваете ${(await isCallInOtherTab()) ? 'в другой вкладке' : 'на другом устройстве'}`);
