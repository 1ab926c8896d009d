import { configure } from '@testing-library/react-native/pure';

// What is looked for may wait for the server, for keys to be derived, or for a busy machine.
configure({ asyncUtilTimeout: 15_000 });
