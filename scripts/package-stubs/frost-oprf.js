// @noble/curves prepares FROST and OPRF for each curve on load. The app uses neither.
exports.createFROST = exports.createOPRF = () => undefined;
