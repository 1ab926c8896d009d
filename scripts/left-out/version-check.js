// For the page, whose build has compared them (metro.config.js).
module.exports = () => ({ ok: true });
