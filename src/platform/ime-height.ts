import { requireOptionalNativeModule } from 'expo';

/** Null in a build without the module. */
const module = requireOptionalNativeModule<{ getImeHeight(): Promise<number> }>('ImeInsets');

/** Returns the height of the visible keyboard: 0 without one, null if the system does not report it. */
export async function getImeHeight(): Promise<number | null> {
  return module ? module.getImeHeight().catch(() => null) : null;
}
