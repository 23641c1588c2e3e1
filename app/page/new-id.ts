/** As the server's own ids look. What is sent again with the same one is there once. */
export const newId = (): string => crypto.randomUUID().replaceAll('-', '');
