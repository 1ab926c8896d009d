import { expect, test, vi } from 'vitest';

test('the way out of a taken port or folder keeps what was chosen before', async () => {
  vi.stubEnv('KESTRUP_WEB_PORT', '8090');
  const { explainPort, startWith } = await import('./ports.ts');
  const taken = Object.assign(new Error('listen'), { code: 'EADDRINUSE', port: 4000 });
  expect(explainPort(taken)).toContain(': KESTRUP_WEB_PORT=8090 KESTRUP_API_PORT=4010 npm start');
  expect(startWith('KESTRUP_DATA', '/new')).toBe('KESTRUP_WEB_PORT=8090 KESTRUP_DATA=/new npm start');
  vi.stubEnv('KESTRUP_DATA', '/my data');
  expect(explainPort(taken)).toContain("KESTRUP_DATA='/my data' KESTRUP_API_PORT");
});
