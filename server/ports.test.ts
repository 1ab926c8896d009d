import { expect, test, vi } from 'vitest';

test('the command suggested for a taken port or folder keeps earlier choices', async () => {
  vi.stubEnv('KESTRUP_WEB_PORT', '8090');
  const { explainPortError, formatStartCommand } = await import('./ports.ts');
  const portError = Object.assign(new Error('listen'), { code: 'EADDRINUSE', port: 4000 });
  expect(explainPortError(portError)).toContain(': KESTRUP_API_PORT=4010 KESTRUP_WEB_PORT=8090 npm start');
  expect(formatStartCommand('KESTRUP_DATA', '/new')).toBe(
    'KESTRUP_DATA=/new KESTRUP_WEB_PORT=8090 npm start',
  );
  vi.stubEnv('KESTRUP_DATA', '/my data');
  expect(explainPortError(portError)).toContain("KESTRUP_API_PORT=4010 KESTRUP_DATA='/my data' ");
});
