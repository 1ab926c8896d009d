import { expect, test } from '@jest/globals';
import {
  deleteStored,
  findStored,
  keepSource,
  knownAddress,
  listStored,
  moveStored,
  openStored,
} from '@/platform/stored-files';

const bytesOf = (...bytes: number[]) => Uint8Array.from(bytes);

test('files keep their names and bytes, whatever they are called', async () => {
  const names = ['attachments/a.parts/0', 'attachments/a-100% #1?.pdf', 'attachments/a-%41 б.txt'];
  for (const name of names) {
    const file = await openStored(`${name}.new`);
    await file.write(0, bytesOf(1, 2, 3));
    await file.write(3, bytesOf(4));
    expect(await file.read(2, 10)).toEqual(bytesOf(3, 4));
    await file.close();
    await moveStored(`${name}.new`, name);
    await keepSource(knownAddress(name)!, `copy/${name}`);
    expect(findStored(`copy/${name}`)?.size).toBe(4);
  }
  const listed = () => listStored('attachments').map(({ name }) => name);
  expect(listed().sort()).toEqual([...names].sort());
  await deleteStored('attachments/a.parts');
  expect(listed()).toHaveLength(2);
});
