/**
 * Replaces the native push module of the phone: records its calls and returns prepared results.
 *
 *   vi.mock('@/session/native-push-module', () => import('../../tests/helpers/push-module-mock'));
 *   mockResults.setAppForeground = false;       // or a function, which is then called
 *   callsOf('setAppForeground')                 // the arguments of each call: [[true]]
 */
export const recordedCalls: unknown[][] = [];

export const mockResults: Record<string, unknown> = { addListener: { remove() {} } };

export const callsOf = (operation: string) =>
  recordedCalls.filter(([name]) => name === operation).map(([, ...values]) => values);

export const nativePushModule = new Proxy(
  {},
  {
    get:
      (_, operation: string) =>
      (...values: unknown[]) => {
        recordedCalls.push([operation, ...values]);
        const result = mockResults[operation];
        return typeof result === 'function' ? result(...values) : result;
      },
  },
);
