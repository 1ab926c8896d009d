import { appAlert } from '@/store/alert-store';

/** Nothing was sent: the other person does not find a call that never rang. */
export const tellNotPlaced = () =>
  appAlert('Не удалось позвонить', 'Проверьте подключение и попробуйте ещё раз.');
