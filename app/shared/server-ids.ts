const idOf = (characters: number) => {
  const id = new RegExp(`^[0-9a-f]{${characters}}$`);
  return (value: unknown): value is string => typeof value === 'string' && id.test(value);
};

/** The product server's ids of accounts, messages, posts, files and connections. The local relay gives UUIDs instead. */
export const isServerId = idOf(32);
/** A page's Second Layer, which is also its chat's room: a hash of the page's address. */
export const isLayerId = idOf(64);
