export default () => globalThis.phoneTestServer.close();
