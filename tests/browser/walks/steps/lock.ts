import { goTo, typePin } from '../../people.ts';
import { comeBackAfter, setForeground } from '../browser-mocks.ts';
import { checkUnseenIsUnread } from '../check.ts';
import type { Device } from '../device.ts';
import { pause, type Step, writeHere } from './step.ts';

const PIN = '2580';
/** The app locks after three minutes. */
const AWAY_MINUTES = 4;
/** Time for the server to receive what counts as read. */
const TELL_MS = 700;

const lockScreen = ({ page }: Device) => page.getByRole('dialog', { name: 'Введите код' });

export async function givePin(device: Device) {
  await lockScreen(device).waitFor();
  await typePin(device.page, PIN);
  await lockScreen(device).waitFor({ state: 'detached' });
}

/** Sets a PIN, and returns to where the reader was. */
async function setPin(device: Device, password: string) {
  const { page, place } = device;
  await goTo(page, '/profile/security');
  await page.getByRole('switch', { name: 'PIN-код' }).click();
  await page.getByLabel('Пароль', { exact: true }).fill(password);
  await page.keyboard.press('Enter');
  await page.getByText('Придумайте PIN-код').waitFor({ timeout: 30_000 }); // takes as long as a sign-in beside other tests
  await typePin(page, PIN);
  await page.getByText('Повторите PIN-код').last().waitFor();
  await typePin(page, PIN);
  await page.getByRole('button', { name: 'Пропустить' }).click();
  await page.getByText('Включён').waitFor();
  await page.goBack();
  // Beside the list, the chat opens as it was.
  if (place && !device.isPhone) await device.pressUntil(device.row(place), () => device.shows(place));
}

export const LOCK: Step[] = [
  {
    weight: 2,
    // No way leads back to comments from the page on which a PIN is set.
    isPossible: ({ device }) => device.locks > 0 || device.below === null,
    async take(moment) {
      const { world, device, devices, tell } = moment;
      if (device.locks === 0) {
        tell('sets a PIN');
        await setPin(device, world.reader.password);
      }
      tell(
        'stays away until the app is locked; 3 come in the open chat behind the lock, and he gives the PIN',
      );
      await setForeground(device.page, false);
      await comeBackAfter(device.page, ++device.locks * AWAY_MINUTES);
      await lockScreen(device).waitFor();
      await writeHere(moment);
      await pause(TELL_MS);
      await checkUnseenIsUnread(world, devices);
      await givePin(device);
    },
  },
];
