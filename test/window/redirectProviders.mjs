// Loaded into the built program before its own code: every request that would leave this computer goes to the stand-in.
const standIn = new URL(import.meta.url).searchParams.get('to');
const realFetch = globalThis.fetch;

globalThis.fetch = (address, init) => {
  const { protocol, pathname, search } = new URL(address);
  return realFetch(protocol === 'https:' ? `${standIn}${pathname}${search}` : address, init);
};
