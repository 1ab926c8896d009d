/**
 * Replaces the native push module of the phone: records its calls and returns prepared results.
 *
 *   vi.mock('@/session/native-push-module', () => import('../../tests/helpers/push-module-mock'));
 *   answers.setAppForeground = false;           // or a function, which is then called
 *   callsOf('setAppForeground')                 // [[true]]
 */
export const calls: unknown[][] = [];

export const answers: Record<string, unknown> = { addListener: { remove() {} } };

export const callsOf = (operation: string) =>
  calls.filter(([name]) => name === operation).map(([, ...values]) => values);

export const nativePushModule = new Proxy(
  {},
  {
    get:
      (_, operation: string) =>
      (...values: unknown[]) => {
        calls.push([operation, ...values]);
        const result = answers[operation];
        return typeof result === 'function' ? result(...values) : result;
      },
  },
);
