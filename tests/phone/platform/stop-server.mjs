import { rmSync } from 'node:fs';

export default async function stop() {
  await globalThis.phoneTestServer.close();
  rmSync(process.env.TMPDIR, { recursive: true, force: true });
}
