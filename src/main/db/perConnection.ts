/**
 * Builds something once for each connection, such as a prepared query, and forgets it with the connection. Building a
 * query takes twenty times as long as running it, so what runs for every record of a series is built here.
 */
export function perConnection<Connection extends object, Built>(
  build: (connection: Connection) => Built,
): (connection: Connection) => Built {
  const cache = new WeakMap<Connection, Built>();
  return (connection) => {
    const built = cache.get(connection) ?? build(connection);
    cache.set(connection, built);
    return built;
  };
}
