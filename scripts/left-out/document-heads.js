// The router has it for pages with heads of their own. Ours has one for all.
exports.Helmet = () => null;
exports.HelmetProvider = ({ children }) => children;
