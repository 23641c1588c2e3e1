/** A new id that looks like the server's own. What is sent again with the same one is there once. */
export const newId = (): string => crypto.randomUUID().replaceAll('-', '');
