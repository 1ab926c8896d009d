/* global hashwasm */
// Derives keys from passwords without blocking the page. scripts/prepare.mjs copies the library next to this
// file. After an update, open pages of the previous version load this file, too: messages may only be
// extended.
importScripts('/vendor/argon2.js');

self.onmessage = async ({ data }) => {
  try {
    const { id, password, salt, memoryKiB, passes, parallelism, length } = data;
    const key = await hashwasm.argon2id({
      password,
      salt,
      memorySize: memoryKiB,
      iterations: passes,
      parallelism,
      hashLength: length,
      outputType: 'binary',
    });
    self.postMessage({ id, key });
  } catch (error) {
    self.postMessage({ id: data.id, error: { name: error.name, message: error.message } });
  }
};
