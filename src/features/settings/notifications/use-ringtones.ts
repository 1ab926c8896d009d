import { useEffect, useRef, useState } from 'react';
import { pickSound } from '@/platform/pickers';
import {
  deleteCallRingtone,
  getCallRingtones,
  importCallRingtone,
  previewCallRingtone,
  selectCallRingtone,
} from '@/session/native-push';
import { toast } from '@/store/toast';
import { getCustomRingtoneId, getRingtoneImportError } from './ringtone-texts';

const RINGTONE_MAX_BYTES = 50 * 1024 * 1024;

export function useRingtones() {
  const [ringtones, setRingtones] = useState(getCallRingtones);
  const isAdding = useRef(false);
  const [isImporting, setImporting] = useState(false);
  useEffect(() => () => previewCallRingtone(null), []);

  const choose = (ringtone: string) => {
    selectCallRingtone(ringtone);
    setRingtones(getCallRingtones());
    previewCallRingtone(ringtone);
  };

  const add = async () => {
    if (isAdding.current) return;
    const file = await pickSound().catch(() => null);
    if (!file || isAdding.current) return;
    if ((file.size ?? 0) > RINGTONE_MAX_BYTES) return toast(getRingtoneImportError({ code: 'TOO_LARGE' }));
    isAdding.current = true;
    setImporting(true);
    try {
      const { id } = await importCallRingtone(file.uri, file.name ?? null);
      choose(getCustomRingtoneId(id));
    } catch (reason) {
      toast(getRingtoneImportError(reason));
    }
    isAdding.current = false;
    setImporting(false);
  };

  const remove = (id: string) => {
    previewCallRingtone(null);
    deleteCallRingtone(id);
    setRingtones(getCallRingtones());
  };
  return { ...ringtones, isImporting, choose, add, remove };
}
