import { configure } from '@testing-library/react-native/pure';

// What is looked for may wait for the server, for keys to be derived, or for its code: the first run on a machine
// compiles it while the app asks for it.
configure({ asyncUtilTimeout: 60_000 });
