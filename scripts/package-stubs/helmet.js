// The router uses it for pages with a separate `<head>`. Ours all share one.
exports.Helmet = () => null;
exports.HelmetProvider = ({ children }) => children;
