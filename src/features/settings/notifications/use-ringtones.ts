import { useEffect, useRef, useState } from 'react';
import { pickSound } from '@/platform/pickers';
import {
  deleteCallRingtone,
  getCallRingtones,
  importCallRingtone,
  previewCallRingtone,
  selectCallRingtone,
} from '@/session/native-push';
import { useMediaToastStore } from '@/store/media-toast-store';
import { customRingtone, ringtoneImportError } from './ringtone-texts';

const RINGTONE_MAX_BYTES = 50 * 1024 * 1024;

const tell = (text: string) => useMediaToastStore.getState().show(text);

export function useRingtones() {
  const [ringtones, setRingtones] = useState(getCallRingtones);
  const isRunning = useRef(false);
  const [isImporting, setImporting] = useState(false);
  useEffect(() => () => previewCallRingtone(null), []);

  const choose = (ringtone: string) => {
    selectCallRingtone(ringtone);
    setRingtones(getCallRingtones());
    previewCallRingtone(ringtone);
  };

  const add = async () => {
    if (isRunning.current) return;
    const file = await pickSound().catch(() => null);
    if (!file || isRunning.current) return;
    if ((file.size ?? 0) > RINGTONE_MAX_BYTES) return tell(ringtoneImportError({ code: 'TOO_LARGE' }));
    isRunning.current = true;
    setImporting(true);
    try {
      choose(customRingtone((await importCallRingtone(file.uri, file.name ?? null)).id));
    } catch (reason) {
      tell(ringtoneImportError(reason));
    }
    isRunning.current = false;
    setImporting(false);
  };

  const remove = (id: string) => {
    previewCallRingtone(null);
    deleteCallRingtone(id);
    setRingtones(getCallRingtones());
  };
  return { ...ringtones, isImporting, choose, add, remove };
}
