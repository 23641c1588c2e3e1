/** Times as they are told: in whole seconds. The tables keep milliseconds. */
export const seconds = (milliseconds: unknown): number => Math.floor(Number(milliseconds) / 1000);
