import { requireOptionalNativeModule } from 'expo';

/** Null in a build without the module. */
const module = requireOptionalNativeModule<{ getImeHeight(): Promise<number> }>('ImeInsets');

/** Of the keyboard on the screen at this moment; 0 without one, null when the system does not tell. */
export async function getImeHeight(): Promise<number | null> {
  return module ? module.getImeHeight().catch(() => null) : null;
}
