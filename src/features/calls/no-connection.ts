import { isCallInOtherTab } from '@/platform/calls-in-tabs';
import { appAlert } from '@/store/alert-store';

const tell = (why: string) => appAlert('Не удалось позвонить', why);

/** Nothing was sent: the other person does not find a call that never rang. */
export const tellNotPlaced = () => tell('Проверьте подключение и попробуйте ещё раз.');

export const tellTalkingElsewhere = async () =>
  tell(`Вы уже разговариваете ${(await isCallInOtherTab()) ? 'в другой вкладке' : 'на другом устройстве'}`);
