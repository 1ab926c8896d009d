// For the web: the build has already compared the versions (metro.config.js).
module.exports = () => ({ ok: true });
