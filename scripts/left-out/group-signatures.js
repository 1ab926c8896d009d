// @noble/curves prepares signatures of groups and blind ones for each curve as it loads. Nobody here makes any.
exports.createFROST = exports.createOPRF = () => undefined;
