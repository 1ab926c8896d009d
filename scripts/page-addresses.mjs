/**
 * Returns the addresses to compile into the web app: those of the server that starts with these ports, unless
 * the environment overrides them.
 */
export function pageAddresses(env = process.env) {
  const api = env.KESTRUP_API_PORT && `http://localhost:${env.KESTRUP_API_PORT}`;
  const web = env.KESTRUP_WEB_PORT && `http://localhost:${env.KESTRUP_WEB_PORT}`;
  const addresses = {
    EXPO_PUBLIC_API_URL: api,
    EXPO_PUBLIC_SHORT_LINK_SITE: web,
  };
  return Object.fromEntries(Object.entries(addresses).filter(([name, value]) => value && !env[name]));
}
