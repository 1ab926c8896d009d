import { useEffect, useRef } from 'react';
import { StyleSheet, TextInput, type TextInputInstance } from 'react-native';
import { setMiniAppFocusReleaser } from '@/store/mini-app-store';

/**
 * Takes the focus from a page that leaves the foreground, by focusing and blurring a hidden field. Otherwise
 * the keyboard would stay open.
 */
export function PageFocusRelease() {
  const field = useRef<TextInputInstance>(null);
  useEffect(() => {
    setMiniAppFocusReleaser(() => {
      if (TextInput.State.currentlyFocusedInput()) return; // one of our own fields has the focus
      field.current?.focus();
      field.current?.blur();
    });
    return () => setMiniAppFocusReleaser(null);
  }, []);
  return (
    <TextInput
      ref={field}
      style={styles.field}
      showSoftInputOnFocus={false}
      caretHidden
      aria-hidden
      importantForAccessibility="no-hide-descendants"
    />
  );
}

const styles = StyleSheet.create({
  field: { position: 'absolute', top: 0, left: 0, width: 1, height: 1, opacity: 0, pointerEvents: 'none' },
});
