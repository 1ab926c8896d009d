import { authService } from '@/api/auth-service';
import { ApiError } from '@/session/api-client';
import { useRequest } from '@/ui/use-request';
import type { CodeReader } from './code-reader';

const RETRY_AFTER_MS = 5000;

/** Signs in the device whose code was scanned. */
export function useDeviceSignIn(reader: CodeReader, onConnected: () => void) {
  const { isBusy, error, setError, run } = useRequest();
  const connect = async (token: string) => {
    let isStale = false;
    const isDone = await run(
      () => authService.qrLoginConfirm(token),
      (reason) => {
        isStale = reason instanceof ApiError && reason.status === 400;
        return isStale
          ? 'QR-код устарел. Обновите его на экране входа и отсканируйте снова'
          : 'Не удалось подключить устройство — проверьте соединение';
      },
    );
    if (isDone) onConnected();
    // A stale code is not sent again while it stays in view.
    else reader.release(isStale ? undefined : RETRY_AFTER_MS);
  };
  return { isBusy, notice: error, setNotice: setError, connect };
}
