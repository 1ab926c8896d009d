import { createAccountStore } from '@/core/account-store';
import { rejectIfAccountChanged } from '@/core/current-account';
import {
  getProfileReminderDismissals,
  setBirthdayReminderDismissed,
  setPhoneReminderDismissed,
} from '@/storage/ui-state';
import { createDevLogger } from '@/tools/dev-logger';

const log = createDevLogger('profile-reminders');

type Dismissals = Awaited<ReturnType<typeof getProfileReminderDismissals>>;

interface ProfileRemindersState {
  /** Which reminders were dismissed; null until that is known. */
  dismissed: Dismissals | null;
  load(): Promise<void>;
  dismissBirthday(): void;
  dismissPhone(): void;
}

export const useProfileRemindersStore = createAccountStore<ProfileRemindersState>((set) => {
  const dismiss = (change: Partial<Dismissals>, save: () => Promise<void>) => {
    set(({ dismissed }) => ({ dismissed: dismissed && { ...dismissed, ...change } }));
    // If this fails, the card reappears at the next start, which does no harm.
    save().catch((error) => log('saving the reminders failed', { error }));
  };
  return {
    dismissed: null,
    async load() {
      try {
        set({ dismissed: await rejectIfAccountChanged(getProfileReminderDismissals()) });
      } catch (error) {
        log('reading the reminders failed', { error }); // better no card than one that was dismissed
      }
    },
    dismissBirthday: () => dismiss({ birthdayReminderDismissed: true }, setBirthdayReminderDismissed),
    dismissPhone: () => dismiss({ phoneReminderDismissed: true }, setPhoneReminderDismissed),
  };
});
