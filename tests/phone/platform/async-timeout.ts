import { configure } from '@testing-library/react-native/pure';

// An element may have to wait for the server, for key derivation, or for its code, which the first run on a
// machine compiles on demand.
configure({ asyncUtilTimeout: 60_000 });
