import { goTo, typePin } from '../../people.ts';
import { returnAfter, setForeground } from '../browser-mocks.ts';
import { checkUnseenIsUnread } from '../check.ts';
import type { Device } from '../device.ts';
import { pause, type Step, writeToOpenChat } from './step.ts';

const PIN = '2580';
/** The app locks after three minutes. */
const LOCKING_MINUTES = 4;
/** After this time, the server has received what counts as read. */
const READ_REPORT_MS = 700;

const lockScreen = ({ page }: Device) => page.getByRole('dialog', { name: 'Введите код' });

export async function enterPin(device: Device) {
  await lockScreen(device).waitFor();
  await typePin(device.page, PIN);
  await lockScreen(device).waitFor({ state: 'detached' });
}

/** Sets a PIN, and returns to where the reader was. */
async function setPin(device: Device, password: string) {
  const { page, chat } = device;
  await goTo(page, '/profile/security');
  await page.getByRole('switch', { name: 'PIN-код' }).click();
  await page.getByLabel('Пароль', { exact: true }).fill(password);
  await page.keyboard.press('Enter');
  // Takes as long as a sign-in beside other tests.
  await page.getByText('Придумайте PIN-код').waitFor({ timeout: 30_000 });
  await typePin(page, PIN);
  await page.getByText('Повторите PIN-код').last().waitFor();
  await typePin(page, PIN);
  await page.getByRole('button', { name: 'Пропустить' }).click();
  await page.getByText('Включён').waitFor();
  await page.goBack();
  // In a wide window, only the list comes back. From there, the chat opens as it was.
  if (chat && !device.isPhone) await device.clickUntil(device.row(chat), () => device.waitUntilShown(chat));
}

export const LOCK: Step[] = [
  {
    weight: 2,
    // After a PIN is set, the reader cannot go back to comments.
    isPossible: ({ device }) => device.lockCount > 0 || device.parentPost === null,
    async run(context) {
      const { world, device, devices, log } = context;
      if (device.lockCount === 0) {
        log('sets a PIN');
        await setPin(device, world.reader.password);
      }
      log(
        'stays away until the app is locked; 3 messages arrive in the open chat behind the lock, then enters the PIN',
      );
      await setForeground(device.page, false);
      device.lockCount += 1;
      // The app remembers the time of its last lock, so each absence has to end further in the future.
      await returnAfter(device.page, device.lockCount * LOCKING_MINUTES);
      await lockScreen(device).waitFor();
      await writeToOpenChat(context);
      await pause(READ_REPORT_MS);
      await checkUnseenIsUnread(world, devices);
      await enterPin(device);
    },
  },
];
