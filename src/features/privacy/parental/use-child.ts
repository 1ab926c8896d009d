import { useRef, useState } from 'react';
import { useStore } from 'zustand';
import {
  addGuardians,
  decideApproval,
  getChild,
  getParentalErrorMessage,
  listApprovals,
  removeGuardian,
  revokeApproval,
  unlinkChild,
  updateChildSettings,
} from '@/api/parental-api';
import { AccountChangedError, ownUserId } from '@/core/current-account';
import type { ChildSettings, ParentalApproval, ParentalChild } from '@/model/types/parental';
import { createServerSettingsStore } from '@/store/server-settings';
import { toast } from '@/store/toast';
import { useGoBackIfFocused } from '@/ui/back-button';
import { LOADING_FAILED } from '@/ui/query-status';
import { usePageQuery } from '@/ui/use-page-query';

function showFailure(reason: unknown, failure: string) {
  if (reason instanceof AccountChangedError) return;
  toast(getParentalErrorMessage(reason, failure));
}

/** Runs one task per id at a time: a second tap waits for the running one. Failures are shown as a toast. */
function useTasks() {
  const running = useRef(new Map<string, Promise<void>>());
  const [busy, setBusy] = useState<ReadonlySet<string>>(new Set());
  const updateBusy = () => setBusy(new Set(running.current.keys()));
  const run = (id: string, task: () => Promise<void>, failure: string) => {
    const runningTask = running.current.get(id);
    if (runningTask) return runningTask;
    const promise = task()
      .catch((reason) => showFailure(reason, failure))
      .finally(() => {
        running.current.delete(id);
        updateBusy();
      });
    running.current.set(id, promise);
    updateBusy();
    return promise;
  };
  return { busy, run };
}

/** Loads the data of a child's page. */
function useLoadedChild(childId: string) {
  /** Set by the settings store, which receives the settings as part of the child. */
  const latestChild = useRef<ParentalChild>(null);
  const [store] = useState(() =>
    createServerSettingsStore<ChildSettings>({
      async load() {
        latestChild.current = await getChild(childId);
        return latestChild.current.settings;
      },
      save: (change) => updateChildSettings(childId, change),
    }),
  );
  const { value, loadError, reload } = usePageQuery(
    childId,
    async () => {
      const [approvals] = await Promise.all([listApprovals(childId), store.getState().load()]);
      return { child: latestChild.current!, approvals };
    },
    (reason) => getParentalErrorMessage(reason, LOADING_FAILED),
  );
  return {
    child: value?.child,
    approvals: value?.approvals,
    settingsState: useStore(store),
    loadError,
    reload,
  };
}

export function useChild(childId: string) {
  const goBack = useGoBackIfFocused();
  const { child, approvals, settingsState, loadError, reload } = useLoadedChild(childId);
  const { busy, run } = useTasks();

  const decide = ({ id }: ParentalApproval, approve: boolean) =>
    run(id, () => decideApproval(id, approve).then(reload), 'Не удалось сохранить решение');
  const revoke = ({ id, user }: ParentalApproval) =>
    run(id, () => revokeApproval(childId, user.id).then(reload), 'Не удалось отозвать');

  /** Changes guardians one at a time: the second of two taps would fail. */
  const changeGuardians = (task: () => Promise<void>, failure: string) => run('guardians', task, failure);

  return {
    child,
    approvals,
    loadError,
    busy,
    decide,
    revoke,
    settings: settingsState.settings,
    isSaving: (field: keyof ChildSettings) => settingsState.saving.has(field),
    change: <Field extends keyof ChildSettings>(field: Field, value: ChildSettings[Field]) =>
      settingsState
        .choose(field, value)
        .catch((reason) => showFailure(reason, 'Не удалось сохранить — проверьте соединение')),
    dropGuardian: (guardianId: string) =>
      changeGuardians(async () => {
        await removeGuardian(childId, guardianId);
        if (guardianId === ownUserId()) goBack();
        else await reload();
      }, 'Не удалось убрать доступ'),
    share: (userIds: string[]) =>
      changeGuardians(async () => {
        await addGuardians(childId, userIds);
        toast('Доступ открыт — у второго родителя появится этот ребёнок');
        await reload();
      }, 'Не удалось поделиться'),
    unlink: () =>
      changeGuardians(async () => {
        await unlinkChild(childId);
        toast('Родительский контроль снят');
        goBack();
      }, 'Не удалось снять контроль'),
  };
}

export type ChildPage = ReturnType<typeof useChild>;
